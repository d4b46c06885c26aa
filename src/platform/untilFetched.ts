const PAUSE_MS = 2000;

/** Whether an `import()` has failed on the line, and not by what the code does. */
const isUnfetched = (error: unknown): boolean =>
  error instanceof Error && error.name === 'AsyncRequireError';

/**
 * A browser fetches code when it is first needed. Without a line, this waits for one: a failure
 * would stay until the next start, and in a lazy component take the whole page with it.
 */
export async function untilFetched<T>(load: () => Promise<T>, onWait?: () => void): Promise<T> {
  for (;;) {
    try {
      return await load();
    } catch (error) {
      if (!isUnfetched(error)) throw error;
      onWait?.();
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    }
  }
}
