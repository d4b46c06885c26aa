/*
 * Runs a delayed search for the current query and keeps the last results together with the query
 * they answer.
 */
import { useEffect, useState } from 'react';
import { searchSpace } from '../../backend/searchSpace';
import { useSpacesStore } from '../../backend/store/spacesStore';
import type { SpaceMessage } from '../../model/message';

const PAUSE_MS = 250;

/** Searches once the typing pauses. Until then, what was found before stays. */
export function useSearch(spaceId: string, query: string) {
  const ready = useSpacesStore((state) => state.ready);
  const [found, setFound] = useState({ query: '', results: [] as SpaceMessage[] });

  useEffect(() => {
    if (!ready) return;
    let isWanted = true;
    const timer = setTimeout(async () => {
      // A failed search counts as one without results, so isSearching still ends.
      const results = await searchSpace(spaceId, query).catch(() => []);
      if (isWanted) setFound({ query, results });
    }, PAUSE_MS);
    return () => {
      // Clearing the timer cannot stop a search already sent, so its late answer is dropped here.
      isWanted = false;
      clearTimeout(timer);
    };
  }, [ready, spaceId, query]);

  return { results: found.results, isSearching: found.query !== query };
}
