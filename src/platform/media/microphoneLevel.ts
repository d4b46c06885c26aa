/**
 * In browsers, reports the microphone's volume on every frame, from 0 to 255. Returns a function
 * that stops it. On phones, which can't measure it, this does nothing and doesn't open the
 * microphone.
 */
export const watchMicrophoneLevel =
  (_onLevel: (level: number) => void): (() => void) =>
  () => {};
