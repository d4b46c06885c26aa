import type { MessageRecord } from '@/core/storage/messageRecord';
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
  const { found, isSearching } = useFound(
    isSearchable(query) ? `${conversationId} ${limit} ${query}` : null,
    () => messagingStore.search(query, { conversationId, limit }),
    TYPING_PAUSE_MS,
  );
  return { results: found?.value ?? NOTHING, searching: isSearching };
}
