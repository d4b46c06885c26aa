import { useEffect, useEffectEvent, useState } from 'react';

/** The loaded value or the error. Undefined while loading. */
export type Loaded<T> =
  { value: T; error?: undefined } | { value?: undefined; error: unknown } | undefined;

/**
 * Loads again whenever `key` changes, and nothing while it is null. Ignores late results for an
 * earlier key.
 */
export function useLoaded<T>(
  key: string | null,
  load: (key: string) => Promise<T>,
  pauseMs = 0,
): Loaded<T> {
  const { found, isSearching } = useFound(key, load, pauseMs);
  return isSearching ? undefined : found;
}

/**
 * Searches when typing pauses. Keeps the last result until there is a new one.
 *
 * @param retryMs after a failure, the search is repeated at this interval
 */
export function useFound<T>(
  query: string | null,
  find: (query: string) => Promise<T>,
  pauseMs: number,
  retryMs?: number,
): { found: Loaded<T>; isSearching: boolean } {
  const [last, setLast] = useState<{ query: string; found: Loaded<T> }>();
  const ask = useEffectEvent(find);

  useEffect(() => {
    if (query === null) return setLast(undefined);
    let isWanted = true;
    let pause: ReturnType<typeof setTimeout> | undefined;
    const start = () =>
      ask(query).then(
        (value) => isWanted && setLast({ query, found: { value } }),
        (error: unknown) => {
          if (!isWanted) return;
          setLast({ query, found: { error } });
          if (retryMs) pause = setTimeout(start, retryMs);
        },
      );
    if (pauseMs > 0) pause = setTimeout(start, pauseMs);
    else void start();
    return () => {
      isWanted = false;
      clearTimeout(pause);
    };
  }, [query, pauseMs, retryMs]);

  if (query === null) return { found: undefined, isSearching: false };
  return { found: last?.found, isSearching: last?.query !== query };
}
