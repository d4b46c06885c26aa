import { useEffect, useReducer } from 'react';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useChatsStore } from '@/messages/list/chatsStore';
import { isSearchable } from '@/messages/search/searchQuery';
import { messagingStore } from '@/messages/stored/messagingStore';
import { useFound } from '@/ui/useLoaded';

const TYPING_PAUSE_MS = 250;
const NOTHING: MessageRecord[] = [];

/**
 * Finds messages on this device, the newest first, in one conversation or in all. Earlier results
 * stay until there are new ones.
 */
export function useMessageSearch(query: string, conversationId?: string, limit = 200) {
  const [round, lookAgain] = useReducer((count: number) => count + 1, 0);
  // Search again when the list of chats grows. Only listed chats are searched, and on a new device
  // the list may load later.
  const scope = useChatsStore(({ conversations }) => conversationId ?? conversations.length);
  const { found, isSearching } = useFound(
    isSearchable(query) ? `${scope} ${limit} ${round} ${query}` : null,
    () => messagingStore.search(query, { conversationId, limit }),
    TYPING_PAUSE_MS,
  );
  const results = found?.value ?? NOTHING;

  // Matches in all chats show their text, so they must disappear together with their messages. The
  // list of chats changes then, so search again. Not during a search, because steady traffic would
  // delay its result for ever.
  const showsWords = !conversationId && results.length > 0 && !isSearching;
  useEffect(() => (showsWords ? useChatsStore.subscribe(lookAgain) : undefined), [showsWords]);

  return { results, searching: isSearching };
}
