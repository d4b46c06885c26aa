import { create } from 'zustand';

/** What hides the app: nothing, a blank screen in the background, or the lock screen. */
export type Cover = null | 'blank' | 'lock';

/** New windows open on top of the cover. So while there is one, no other window may open. */
export const useCover = create<{ cover: Cover }>()(() => ({ cover: null }));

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
