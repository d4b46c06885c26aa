import { useEffect, useState } from 'react';

const ENTRANCE_MS = 1000;

/** While a list is new, its rows enter one after another. Those scrolled to later are just there. */
export function useIsEntering(): boolean {
  const [isEntering, setEntering] = useState(true);
  useEffect(() => {
    const end = setTimeout(() => setEntering(false), ENTRANCE_MS);
    return () => clearTimeout(end);
  }, []);
  return isEntering;
}
