import { useFound } from '@/ui/useLoaded';
import { searchSpace } from '../state/searchSpace';
import { useSpacesStore } from '../state/spacesStore';

const PAUSE_MS = 250;
const RETRY_MS = 10_000;

/** Searches when the person stops typing. Keeps the last results until then. */
export function useSearch(spaceId: string, query: string) {
  const ready = useSpacesStore((state) => state.ready);
  const { found, isSearching } = useFound(
    ready ? `${spaceId} ${query}` : null,
    () => searchSpace(spaceId, query),
    PAUSE_MS,
    RETRY_MS,
  );
  return { results: found?.value ?? [], error: found?.error, isSearching: isSearching || !ready };
}
