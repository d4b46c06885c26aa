/*
 * Decides whether a manual backup may go ahead: at once if no other device's backup is found at
 * the current destination, otherwise as the person answers.
 */
import { requireSession } from '@/core/auth/session';
import { tx } from '@/i18n/phrases';
import { confirmAction } from '@/ui/confirmAction';
import { backupStatus } from '../backupStore';
import { claimBackup, findOthersBackup } from '../ownBackups';
import { fileOf } from './backupTexts';

/**
 * Called before a manual backup. Asks the person if it would replace a backup of another device.
 */
export async function mayReplace(): Promise<boolean> {
  const session = requireSession();
  const { destination } = backupStatus(session.userId);
  const other = await findOthersBackup(session, destination);
  if (!other) return true;
  const isAgreed = await confirmAction(
    tx('Replace this backup?'),
    tx(
      'It is from {{when}}, and this device didn’t make it. Chats that are only in it will be lost.',
      { when: fileOf(other) },
    ),
    tx('Replace'),
    true,
  );
  // Claimed before returning true, so if the claim fails the caller gets an error and not
  // permission to continue.
  if (isAgreed) await claimBackup(session, destination, other);
  return isAgreed;
}
