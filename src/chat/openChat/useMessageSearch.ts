import { useEffect, useReducer } from 'react';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useChatsStore } from '@/messages/list/chatsStore';
import { isSearchable } from '@/messages/search/searchQuery';
import { messagingStore } from '@/messages/stored/messagingStore';
import { useFound } from '@/ui/useLoaded';

const TYPING_PAUSE_MS = 250;
const NOTHING: MessageRecord[] = [];

/**
 * Finds messages on this device, the newest first, in one conversation or in all. What was found
 * before stays until there is something new.
 */
export function useMessageSearch(query: string, conversationId?: string, limit = 200) {
  const [round, lookAgain] = useReducer((count: number) => count + 1, 0);
  // Only listed chats are searched, and on a new device the list may come later.
  const scope = useChatsStore(({ conversations }) => conversationId ?? conversations.length);
  const { found, isSearching } = useFound(
    isSearchable(query) ? `${scope} ${limit} ${round} ${query}` : null,
    () => messagingStore.search(query, { conversationId, limit }),
    TYPING_PAUSE_MS,
  );
  const results = found?.value ?? NOTHING;

  // Matches in all chats show their words, so they have to go with their messages. The list of chats
  // is worked out anew then. Not during a search, which steady traffic would put off for ever.
  const showsWords = !conversationId && results.length > 0 && !isSearching;
  useEffect(() => (showsWords ? useChatsStore.subscribe(lookAgain) : undefined), [showsWords]);

  return { results, searching: isSearching };
}
