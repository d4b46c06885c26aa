import { useEffect, useState } from 'react';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { isSearchable } from '@/messages/search/searchQuery';
import { messagingStore } from '@/messages/stored/messagingStore';

interface Found {
  query: string;
  results: MessageRecord[];
}

const TYPING_PAUSE_MS = 250;
const NOTHING: Found = { query: '', results: [] };

/**
 * Finds messages on this device, the newest first, in one conversation or in all. What was found
 * before stays until there is something new.
 */
export function useMessageSearch(query: string, conversationId?: string, limit = 200) {
  const [found, setFound] = useState(NOTHING);
  const wanted = isSearchable(query) ? query : '';

  useEffect(() => {
    if (!wanted) {
      setFound(NOTHING);
      return;
    }
    let isLatest = true;
    const pause = setTimeout(async () => {
      const results = await messagingStore.search(wanted, { conversationId, limit });
      if (isLatest) setFound({ query: wanted, results });
    }, TYPING_PAUSE_MS);
    return () => {
      isLatest = false;
      clearTimeout(pause);
    };
  }, [wanted, conversationId, limit]);

  const { results } = wanted ? found : NOTHING;
  return { results, searching: wanted !== '' && wanted !== found.query };
}
