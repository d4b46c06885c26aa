/**
 * Tells on every frame how loud it is, from 0 to 255, until the function that it gives is called.
 * Where that cannot be measured it tells nothing: the phone has no analyser, and opens no microphone.
 */
export const watchMicrophoneLevel =
  (_onLevel: (level: number) => void): (() => void) =>
  () => {};
