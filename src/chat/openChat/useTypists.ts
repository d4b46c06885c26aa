import { useEffect, useState } from 'react';
import type { ConversationMember } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';

const NOBODY: Record<string, number> = {};

/** Names of the people who are typing now. */
export function useTypists(conversationId: string, members: ConversationMember[]): string[] {
  const t = useT();
  const typing = useMessagesStore(({ chats }) => chats[conversationId]?.typing) ?? NOBODY;
  const [now, setNow] = useState(Date.now);
  const current = Object.entries(typing).filter(([, until]) => until > now);

  // Remove people when their time is over, because those who go offline never report that they
  // stopped.
  const nextEnd = Math.min(...current.map(([, until]) => until));
  useEffect(() => {
    if (nextEnd === Infinity) return;
    const timer = setTimeout(() => setNow(Date.now()), nextEnd - Date.now() + 50);
    return () => clearTimeout(timer);
  }, [nextEnd]);

  return current.map(
    ([userId]) => members.find(({ id }) => id === userId)?.displayName || t('common.someone'),
  );
}
