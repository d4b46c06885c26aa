import { useEffect, useState } from 'react';

const ENTRANCE_MS = 1000;

/**
 * Whether the rows of a new list are still entering one after another. Rows that are scrolled into
 * view later appear without animation.
 */
export function useIsEntering(): boolean {
  const [isEntering, setEntering] = useState(true);
  useEffect(() => {
    const end = setTimeout(() => setEntering(false), ENTRANCE_MS);
    return () => clearTimeout(end);
  }, []);
  return isEntering;
}
