import { useEffect } from 'react';
import type * as phone from './keepAwake';

export const useKeepAwake: typeof phone.useKeepAwake = (isActive) =>
  useEffect(() => {
    if (!isActive) return;
    // `wakeLock` is missing without HTTPS, and the request fails when the battery is low.
    const lock = navigator.wakeLock?.request('screen').catch(() => null);
    return () => void lock?.then((held) => held?.release());
  }, [isActive]);
