import { useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';

interface NotSent {
  /**
   * Why the newest unsent message was not sent. Null if there is none, or after the person closed
   * the notice.
   */
  reason: string | null;
  /** Call this with each message after the attempt to send it. */
  noteResult(message: MessageRecord): void;
  /** For an error before the message was stored, when there is nothing to mark as failed. */
  noteError(error: unknown): void;
  close(): void;
}

/** Why a message that was written on this screen was not sent. */
export function useNotSent(conversationId: string): NotSent {
  const t = useT();
  // Failed messages with the server's reason, which is returned only once.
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
