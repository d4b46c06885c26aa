import { useEffect, useEffectEvent, useState } from 'react';

/** Undefined while it is being loaded. */
export type Loaded<T> =
  { value: T; error?: undefined } | { value?: undefined; error: unknown } | undefined;

/** Loads whenever `key` names something else; with null, nothing. Late answers are dropped. */
export function useLoaded<T>(
  key: string | null,
  load: (key: string) => Promise<T>,
  pauseMs = 0,
): Loaded<T> {
  const { found, isSearching } = useFound(key, load, pauseMs);
  return isSearching ? undefined : found;
}

/**
 * Searches once the typing pauses. What was found before stays until there is a new answer.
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
