import { databaseService } from '@/core/storage/databaseService';
import { tx } from '@/i18n/phrases';
import { codeUpdates } from '@/platform/system/codeUpdates';
import { confirmAction } from '@/ui/confirmAction';

/**
 * Offers a restart when SQLite finds the database damaged. That can be long after the start, for
 * example in a chat that nobody has opened for a long time.
 */
export async function restartWhenDamaged(userId: string): Promise<void> {
  const { damaged } = await databaseService.db();
  await damaged;
  const isAgreed = await confirmAction(
    tx('Some chats can’t be read'),
    tx('Their file on this device is damaged. Restart Halu to repair it.'),
    tx('Restart'),
  );
  if (!isAgreed || databaseService.userId !== userId) return;
  await databaseService.replaceDamaged();
  await codeUpdates.reload();
}
