import { useEffect, useState } from 'react';
import { serverNow } from '@/core/serverClock';

/** The server's time, anew every minute: what a screen says of times goes out of date. */
export function useNow(): number {
  const [now, setNow] = useState(serverNow);
  useEffect(() => {
    const timer = setInterval(() => setNow(serverNow()), 60_000);
    return () => clearInterval(timer);
  }, []);
  return now;
}
