import type { LegendListRef } from '@legendapp/list/react-native';
import { useEffect, useRef } from 'react';
import type { ConversationRecord } from '@/core/storage/conversationRecord';

/**
 * Props for the list of chats. While it is scrolled, its rows stay in place when a chat moves to the
 * top. Otherwise a tap could open another chat.
 *
 * @param view names what is searched or filtered for; a new view moves the rows
 */
export function useSteadyRows(chats: ConversationRecord[], view = '') {
  const list = useRef<LegendListRef>(null);
  const drawn = useRef({ chats, view });
  useEffect(() => {
    drawn.current = { chats, view };
  });

  return {
    ref: list,
    maintainVisibleContentPosition: {
      data: true,
      // Unchanged chats only, because the list would follow the chat that moves to the top.
      shouldRestorePosition: (chat: ConversationRecord) =>
        (list.current?.getState().scroll ?? 0) > 0 &&
        drawn.current.view === view &&
        drawn.current.chats.includes(chat),
    },
  };
}
