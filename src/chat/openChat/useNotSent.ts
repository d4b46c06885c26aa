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
  const [failedIds, setFailedIds] = useState<string[]>([]);
  const [error, setError] = useState<string | null>(null);
  const waiting = useMessagesStore(({ chats }) =>
    chats[conversationId]?.messages.findLast(
      ({ id, status }) => status === 'failed' && failedIds.includes(id),
    ),
  );
  return {
    reason: error ?? (waiting ? (waiting.refusal ?? t('thread.notSentBody')) : null),
    noteResult({ id, status }) {
      setError(null);
      if (status === 'failed') setFailedIds((ids) => [...ids, id]);
    },
    noteError: (failure) => setError(friendlyError(failure)),
    close() {
      setError(null);
      setFailedIds([]);
    },
  };
}
