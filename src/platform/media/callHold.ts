import { create } from 'zustand';

/**
 * A call goes before everything else that sounds or records. It holds the speaker from its first
 * ring, the microphone once it is placed or accepted, and the camera while that is on.
 */
export type CallHold = Record<'speaker' | 'microphone' | 'camera', boolean>;

export const NOT_DURING_A_CALL = 'Not available during a call.';

/** Written by the call service. */
export const useCallHold = create<CallHold>()(() => ({
  speaker: false,
  microphone: false,
  camera: false,
}));

export const callHolds = (facility: keyof CallHold): boolean => useCallHold.getState()[facility];

/** Each time a call takes it. Gives the function that ends this. */
export const whenCallTakes = (facility: keyof CallHold, giveWay: () => unknown): (() => void) =>
  useCallHold.subscribe((now, before) => now[facility] && !before[facility] && giveWay());

/** Does the work at once, or as soon as the call is over. */
export function outsideCall(work: () => void): void {
  if (!callHolds('speaker')) {
    work();
    return;
  }
  const unsubscribe = useCallHold.subscribe(({ speaker }) => {
    if (speaker) return;
    unsubscribe();
    work();
  });
}
