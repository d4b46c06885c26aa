import { useEffect, useRef, useState } from 'react';
import type { SpaceFile } from '../model/message';
import { spaceFiles } from '../state/files/spaceFiles';

/** Entries that have been loaded from a folder and its parent folders. */
interface Loaded {
  folderId: string | null;
  entries: SpaceFile[];
  /** Null once all of the folder has been loaded. */
  rest: string | null;
}

export interface Listed {
  /** Null until the first response. */
  entries: SpaceFile[] | null;
  /** Where the missing entries continue. Null if the list is complete. */
  rest: string | null;
}

const RETRY_MS = 10_000;

/**
 * Loads the entries of the open folder that are missing from the space's list. Loads one part when
 * the folder is opened, and the next when `loadMore` is called.
 *
 * @param onGone called when the folder has been deleted
 */
export function useFolder(
  spaceId: string,
  folderId: string | null,
  listed: Listed,
  onGone: () => void,
) {
  const [loaded, setLoaded] = useState<Loaded>();
  const isLoadingMore = useRef(false);
  const isOpen = loaded?.folderId === folderId;

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another folder or list has to be loaded
  useEffect(() => {
    const { rest } = listed;
    if (!rest) return setLoaded(undefined);
    let isWanted = true;
    let retry: ReturnType<typeof setTimeout>;
    const load = async () => {
      // After a change, load as many entries again as were loaded before.
      const count = isOpen ? loaded.entries.length : 0;
      const first = { folderId, entries: [], rest };
      const next = await withMore(spaceId, first, ({ length }) => length >= count);
      if (!isWanted) return;
      setLoaded(next);
      if (folderId && !next.entries.some(({ id }) => id === folderId)) onGone();
    };
    const tryToLoad = () =>
      load().catch(() => {
        if (isWanted) retry = setTimeout(tryToLoad, RETRY_MS);
      });
    void tryToLoad();
    return () => {
      isWanted = false;
      clearTimeout(retry);
    };
  }, [spaceId, folderId, listed]);

  const known = new Map([...(loaded?.entries ?? []), ...(listed.entries ?? [])].map(byId));

  async function loadMore() {
    if (!isOpen || !loaded.rest || isLoadingMore.current) return;
    isLoadingMore.current = true;
    try {
      const next = await withMore(spaceId, loaded, (more) => more.some(({ id }) => !known.has(id)));
      setLoaded((current) => (current === loaded ? next : current));
    } catch {
      // Scrolling to the end again retries.
    } finally {
      isLoadingMore.current = false;
    }
  }

  return {
    entries: listed.entries && [...known.values()],
    /** Whether a folder without entries is really empty. */
    isLoaded: !listed.rest || isOpen,
    loadMore,
  };
}

const byId = (entry: SpaceFile) => [entry.id, entry] as const;

/** Loads at least one part of the folder, and more until `isEnough` returns true. */
async function withMore(
  spaceId: string,
  { folderId, entries, rest }: Loaded,
  isEnough: (entries: SpaceFile[]) => boolean,
): Promise<Loaded> {
  do {
    if (!rest) break;
    const part = await spaceFiles.list(spaceId, { folderId, until: rest });
    entries = [...entries, ...part.entries];
    rest = part.rest;
  } while (!isEnough(entries));
  return { folderId, entries, rest };
}
