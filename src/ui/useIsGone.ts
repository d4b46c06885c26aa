import { useEffect, useRef } from 'react';

/** Tells, after a wait, whether the person has closed meanwhile what had begun the work. */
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
