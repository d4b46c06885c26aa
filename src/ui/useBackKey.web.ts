import { useLayoutEffect } from 'react';
import type * as phone from './useBackKey';

/** As on the phone, only the latest is asked: what lies below waits for its turn. */
const waiting: { onBack: () => void }[] = [];

/** In a browser it is the Escape key. */
export const useBackKey: typeof phone.useBackKey = (onBack) => {
  // From the moment that it is seen: a quick key would be lost otherwise.
  useLayoutEffect(() => {
    const entry = { onBack };
    waiting.push(entry);
    return () => void waiting.splice(waiting.indexOf(entry), 1);
  }, [onBack]);
};

function press({ key }: KeyboardEvent) {
  // A sheet or dialog in front is what the person wants to leave.
  if (key === 'Escape' && !document.querySelector('[aria-modal=true]')) waiting.at(-1)?.onBack();
}

// Asked before such a sheet hears of the key and goes.
globalThis.addEventListener?.('keyup', press, { capture: true });
