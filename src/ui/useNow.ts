import { useEffect, useState } from 'react';
import { serverNow } from '@/core/serverClock';

/**
 * Returns the server's time, and updates it every minute so that the times on a screen stay
 * correct.
 */
export function useNow(): number {
  const [now, setNow] = useState(serverNow);
  useEffect(() => {
    const timer = setInterval(() => setNow(serverNow()), 60_000);
    return () => clearInterval(timer);
  }, []);
  return now;
}
