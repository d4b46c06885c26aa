import { create } from 'zustand';

/** What the app lock has laid over the app: nothing, a blank in the background, or its screen. */
export type Cover = null | 'blank' | 'lock';

/** The newest window lies on top. So while there is a cover, no other window may open. */
export const useCover = create<{ cover: Cover }>()(() => ({ cover: null }));

/** Does the work at once, or as soon as the cover is gone. */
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
