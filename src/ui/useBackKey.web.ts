import { useEffectEvent, useLayoutEffect } from 'react';
import type * as phone from './useBackKey';

interface Waiting {
  onBack: () => void;
}

/** As on the phone, only the latest is asked: what lies below waits for its turn. */
const inScreens: Waiting[] = [];
/** Sheets and dialogs lie over every screen. */
const inWindows: Waiting[] = [];

/** In a browser it is the Escape key. */
export const useBackKey: typeof phone.useBackKey = (onBack) => {
  // From the moment that it is seen: a quick key would be lost otherwise.
  useLayoutEffect(() => waitIn(inScreens, { onBack }), [onBack]);
};

/** React Native's own window hears the key only a while after it was opened or uncovered. */
export const useWindowBackKey: typeof phone.useWindowBackKey = (isOpen, onBack) => {
  const leave = useEffectEvent(onBack);
  useLayoutEffect(() => (isOpen ? waitIn(inWindows, { onBack: leave }) : undefined), [isOpen]);
  return undefined;
};

function waitIn(list: Waiting[], entry: Waiting) {
  list.push(entry);
  return () => void list.splice(list.indexOf(entry), 1);
}

function press({ key }: KeyboardEvent) {
  if (key === 'Escape') (inWindows.at(-1) ?? inScreens.at(-1))?.onBack();
}

globalThis.addEventListener?.('keyup', press, { capture: true });
