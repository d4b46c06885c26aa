import { useEffect, useEffectEvent, useState } from 'react';

/** Undefined while it is being loaded. */
export type Loaded<T> =
  { value: T; error?: undefined } | { value?: undefined; error: unknown } | undefined;

/** Loads whenever `key` names something else; with null, nothing. Late answers are dropped. */
export function useLoaded<T>(key: string | null, load: (key: string) => Promise<T>): Loaded<T> {
  const [last, setLast] = useState<{ key: string; loaded: Loaded<T> }>();
  const ask = useEffectEvent(load);

  useEffect(() => {
    if (key === null) return;
    let isWanted = true;
    ask(key).then(
      (value) => isWanted && setLast({ key, loaded: { value } }),
      (error: unknown) => isWanted && setLast({ key, loaded: { error } }),
    );
    return () => {
      isWanted = false;
    };
  }, [key]);

  return last?.key === key ? last.loaded : undefined;
}
