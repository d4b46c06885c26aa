import { useEffect } from 'react';
import { onForegroundChange } from './appState';
import type * as phone from './keepAwake';

export const useKeepAwake: typeof phone.useKeepAwake = (isActive) =>
  useEffect(() => {
    if (!isActive) return;
    // `wakeLock` is missing without HTTPS, and the request fails when the battery is low.
    const request = () => navigator.wakeLock?.request('screen').catch(() => null);
    let lock = request();
    // Browsers release the lock when the page is hidden.
    const endForeground = onForegroundChange((inForeground) => {
      if (inForeground) lock = request();
    });
    return () => {
      endForeground();
      void lock?.then((held) => held?.release());
    };
  }, [isActive]);
