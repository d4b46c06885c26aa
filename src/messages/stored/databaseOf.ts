import { currentSession, type SessionSnapshot } from '@/core/auth/session';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import { databaseService } from '@/core/storage/databaseService';

/**
 * The database of this account, for work that takes a while. Signing out closes it, so that nothing
 * can be written to the database of the next account.
 */
export async function databaseOf({ userId }: SessionSnapshot): Promise<AccountDatabase> {
  if (currentSession()?.userId !== userId) throw new Error('Not signed in');
  return databaseService.db();
}
