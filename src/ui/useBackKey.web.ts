import { useEffect } from 'react';
import type * as phone from './useBackKey';

/** In a browser it is the Escape key. */
export const useBackKey: typeof phone.useBackKey = (onBack) => {
  useEffect(() => {
    const press = ({ key }: KeyboardEvent) => {
      // A sheet or dialog in front is what the person wants to leave.
      if (key === 'Escape' && !document.querySelector('[aria-modal=true]')) onBack();
    };
    // Asked before such a sheet hears of the key and goes.
    addEventListener('keyup', press, { capture: true });
    return () => removeEventListener('keyup', press, { capture: true });
  }, [onBack]);
};
