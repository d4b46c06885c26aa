const PAUSE_MS = 2000;

/**
 * Whether an `import()` failed because of the connection, and not because of an error in the code.
 */
const isUnfetched = (error: unknown): boolean =>
  error instanceof Error && error.name === 'AsyncRequireError';

/**
 * Loads code that a browser fetches when it is first needed, and retries until there is a
 * connection. Otherwise the failure would last until the next start, and in a lazy component it
 * would break the whole page.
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
