import { useEffect, useRef } from 'react';

/**
 * Returns a function that reports whether the component was unmounted. Use it after an `await`,
 * because the person may have closed the component while the work was running.
 */
export function useIsGone(): () => boolean {
  const isGone = useRef(false);
  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
    };
  }, []);
  return () => isGone.current;
}
