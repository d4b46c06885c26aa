import { useAuthStore } from '@/core/auth/authStore';
import { requireSession } from '@/core/auth/session';
import { onSignedOut, untilSignOut } from '@/core/auth/signOutSteps';
import { within } from '@/core/within';
import { prepareFiles } from '@/platform/storage/files';
import { mediaCache } from './mediaCache';

/**
 * How long to wait for running work after signing out. Only requests that can't be aborted take
 * longer, and they leave no file behind.
 */
const CLEANING_LIMIT_MS = 1000;

export interface ActiveAccount {
  userId: string;
  /** Aborts when the account signs out. */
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
 * Runs work that writes files of the signed-in account. When the account signs out, the work is
 * aborted and deletes its own files, and its result is dropped.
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

/**
 * Deletes files that the last run or a signed-out account has left. Call this once, before the
 * account of the last run is restored.
 */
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
