import { useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';

interface NotSent {
  /** Of the newest message that still waits; null when there is none, or the person knows. */
  reason: string | null;
  /** What has become of a message. */
  noteResult(message: MessageRecord): void;
  /** It is no message yet. */
  noteError(error: unknown): void;
  close(): void;
}

/** Why something that was sent from this screen has not gone. */
export function useNotSent(conversationId: string): NotSent {
  const t = useT();
  // With why they were refused, which is told only once.
  const [failed, setFailed] = useState<MessageRecord[]>([]);
  const [error, setError] = useState<string | null>(null);
  const waitingId = useMessagesStore(
    ({ chats }) =>
      chats[conversationId]?.messages.findLast(
        ({ id, status }) => status === 'failed' && failed.some((known) => known.id === id),
      )?.id,
  );
  const waiting = failed.findLast(({ id }) => id === waitingId);
  return {
    reason: error ?? (waiting ? (waiting.refusal ?? t('thread.notSentBody')) : null),
    noteResult(message) {
      setError(null);
      if (message.status === 'failed') setFailed((known) => [...known, message]);
    },
    noteError: (failure) => setError(friendlyError(failure)),
    close() {
      setError(null);
      setFailed([]);
    },
  };
}
