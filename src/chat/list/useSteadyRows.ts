import type { LegendListRef } from '@legendapp/list/react-native';
import { useEffect, useRef } from 'react';
import type { ConversationRecord } from '@/core/storage/conversationRecord';

/**
 * Props for the list of chats. While its top chat is out of sight, the rows stay in place when a
 * chat moves to the top. Otherwise a tap could open another chat.
 *
 * @param view identifies the search and the filter; when it changes, the rows may move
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
        (list.current?.getState().start ?? 0) > 0 &&
        drawn.current.view === view &&
        drawn.current.chats.includes(chat),
    },
  };
}
