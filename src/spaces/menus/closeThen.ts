const CLOSING_MS = 120;

/**
 * Closes a sheet, and runs `act` afterwards. A sheet that is still closing would take the focus
 * from the screen or dialog that opens.
 */
export function closeThen(close: () => void, act: () => unknown): void {
  close();
  setTimeout(act, CLOSING_MS);
}
