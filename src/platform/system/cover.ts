import { create } from 'zustand';
import { isInForeground, onForegroundChange } from './appState';

/** What hides the app: nothing, a blank screen in the background, or the lock screen. */
export type Cover = null | 'blank' | 'lock';

/** New windows open on top of the cover. So while there is one, no other window may open. */
export const useCover = create<{ cover: Cover }>()(() => ({ cover: null }));

/** Whether the person can see the app: it is in the foreground, and nothing covers it. */
export const isAppVisible = (): boolean => isInForeground() && !useCover.getState().cover;

/** Calls the listener when the app becomes visible. Returns a function that unsubscribes. */
export function onAppVisible(listener: () => void): () => void {
  const check = () => {
    if (isAppVisible()) listener();
  };
  const endings = [onForegroundChange(check), useCover.subscribe(check)];
  return () => {
    for (const end of endings) end();
  };
}

/** Runs the work immediately, or when the cover has been removed. */
export function whenUncovered(work: () => void): void {
  if (!useCover.getState().cover) {
    work();
    return;
  }
  const unsubscribe = useCover.subscribe(({ cover }) => {
    if (cover) return;
    unsubscribe();
    work();
  });
}
