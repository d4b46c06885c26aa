import { useAuthStore } from '@/core/auth/authStore';
import { requireSession } from '@/core/auth/session';
import { onSignedOut, untilSignOut } from '@/core/auth/signOutSteps';
import { within } from '@/core/within';
import { prepareFiles } from '@/platform/storage/files';
import { mediaCache } from './mediaCache';

/** Only requests that cannot be broken off take longer, and they leave no file behind. */
const CLEANING_LIMIT_MS = 1000;

export interface ActiveAccount {
  userId: string;
  /** Given when it signs out. */
  signal: AbortSignal;
}

export class SignedOutError extends Error {
  override name = 'SignedOutError';

  constructor() {
    super('Not signed in');
  }
}

const running = new Set<Promise<unknown>>();

/**
 * For all work that writes files of the signed-in account. When that signs out, the work ends and
 * cleans up after itself, and what it still gives is dropped.
 */
export async function forAccount<T>(work: (account: ActiveAccount) => Promise<T>): Promise<T> {
  const { userId } = requireSession();
  const signal = untilSignOut();
  const run = work({ userId, signal });
  running.add(run);
  try {
    const result = await run.catch((error) => {
      throw signal.aborted ? new SignedOutError() : error;
    });
    if (signal.aborted) throw new SignedOutError();
    return result;
  } finally {
    running.delete(run);
  }
}

/** To be called once, before the account of the last run is back. */
export function cleanUpAccountFiles(): void {
  const unsubscribe = useAuthStore.subscribe(({ isLoading, user }) => {
    if (isLoading) return;
    unsubscribe();
    void prepareFiles().then(() => mediaCache.removeLeftovers(user?.id));
  });
  onSignedOut(async () => {
    await within(CLEANING_LIMIT_MS, Promise.allSettled(running));
    await mediaCache.clearAll();
  });
}
