import { currentSession, type SessionSnapshot } from '@/core/auth/session';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import { databaseService } from '@/core/storage/databaseService';

/**
 * The database of this account, for work with pauses in it. When the account signs out meanwhile,
 * this database is closed and refuses: nothing lands in that of the next one.
 */
export async function databaseOf({ userId }: SessionSnapshot): Promise<AccountDatabase> {
  if (currentSession()?.userId !== userId) throw new Error('Not signed in');
  return databaseService.db();
}
