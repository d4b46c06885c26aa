/*
 * Counts down with a chain of timeouts, reading the clock at each tick so that delays don't add
 * up.
 */
import { useEffect, useState } from 'react';

/** Seconds until the deadline, counting down to 0. */
export function useSecondsUntil(deadline: number): number {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tick = () => {
      const left = Math.max(0, deadline - Date.now());
      setSeconds(Math.ceil(left / 1000));
      // With 2300 ms left it shows 3 and waits 300 ms.
      if (left > 0) timer = setTimeout(tick, left % 1000 || 1000);
    };
    tick();
    return () => clearTimeout(timer);
  }, [deadline]);
  return seconds;
}
