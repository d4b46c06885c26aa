import { isInForeground } from '@/platform/system/appState';

const SLICE_MS = 25;

/**
 * Keeps the screen responsive during long work, which awaits the returned function between its
 * steps.
 */
export function pacer(): () => Promise<void> {
  let since = performance.now();
  return async () => {
    // Don't pause in the background, where nobody sees the screen and Android stops timers.
    if (performance.now() - since < SLICE_MS || !isInForeground()) return;
    await new Promise((resolve) => setTimeout(resolve));
    since = performance.now();
  };
}

/** Joins so many bytes that copying them at once would make the screen stutter. */
export async function joinPaced(pieces: Uint8Array[]): Promise<Uint8Array> {
  const whole = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0));
  const pace = pacer();
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
    await pace();
  }
  return whole;
}
