import { create } from 'zustand';

/**
 * What a call is using. Everything else that plays or records has to stop for it. A call holds the
 * speaker from its first ring, the microphone once it is placed or accepted, and the camera while
 * it is on.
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

/**
 * Calls `giveWay` each time a call starts to use the speaker, microphone or camera. Returns a
 * function that unsubscribes.
 */
export const whenCallTakes = (facility: keyof CallHold, giveWay: () => unknown): (() => void) =>
  useCallHold.subscribe((now, before) => now[facility] && !before[facility] && giveWay());

/** Runs the work immediately, or after the current call. */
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
