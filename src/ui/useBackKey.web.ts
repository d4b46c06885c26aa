import { useEffectEvent, useLayoutEffect } from 'react';
import type * as phone from './useBackKey';

interface Waiting {
  onBack: () => void;
}

/** Handlers of screens. As on a phone, only the one that was added last is called. */
const inScreens: Waiting[] = [];
/** Handlers of sheets and dialogs. They come first, because these are above every screen. */
const inWindows: Waiting[] = [];

/** In a browser, the Escape key is the back key. */
export const useBackKey: typeof phone.useBackKey = (onBack) => {
  // A layout effect runs before the component is visible. Later, a quick key press could be lost.
  useLayoutEffect(() => waitIn(inScreens, { onBack }), [onBack]);
};

/**
 * Replaces the Escape key handler of React Native's modal, which works only some time after the
 * modal was opened or uncovered.
 */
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
