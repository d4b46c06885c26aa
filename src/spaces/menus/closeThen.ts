const CLOSING_MS = 120;

/** A sheet that is still closing would take the focus back from a screen or dialog that opens. */
export function closeThen(close: () => void, act: () => unknown): void {
  close();
  setTimeout(act, CLOSING_MS);
}
