import { isInForeground } from '@/platform/system/appState';

const SLICE_MS = 25;

/** For long work, which awaits what this gives between its steps: the screen gets its turns. */
export function pacer(): () => Promise<void> {
  let since = performance.now();
  return async () => {
    // In the background nobody looks, and on Android the timer would not run.
    if (performance.now() - since < SLICE_MS || !isInForeground()) return;
    await new Promise((resolve) => setTimeout(resolve));
    since = performance.now();
  };
}

/** Joins bytes of which there are so many that even copying them would be seen. */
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
