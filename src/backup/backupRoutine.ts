import { isSignedIn } from '@/core/auth/session';
import { hasLostChats } from '@/core/storage/damagedDatabase';
import { databaseService } from '@/core/storage/databaseService';
import { isHistoryComing, whenNoHistoryComes } from '@/devices/incomingStore';
import { readPendingTransfer } from '@/devices/transfer/pendingTransfer';
import { callHolds, outsideCall } from '@/platform/media/callHold';
import { onForegroundChange } from '@/platform/system/appState';
import { isBackupConfigured } from './backupConfig';
import { backupStatus, backupStoreReady, isAutoBackupDue, useBackupStore } from './backupStore';
import { getRemoteBackupInfo } from './remoteBackup';

/** Gives the chat list time to appear first. */
const OFFER_DELAY_MS = 600;

let isAutoBackupRunning = false;

/** The screens on which a new device gets its chats. */
export type HistoryScreen = '/backup/restore' | '/devices/receive-transfer';

/**
 * Opens a screen when chats are missing, and runs the daily backups. Returns a function that stops
 * this.
 */
export function startBackups(userId: string, open: (screen: HistoryScreen) => void): () => void {
  let hasEnded = false;
  async function begin() {
    await whenNoHistoryComes();
    if (hasEnded) return;
    const screen = await findHistoryScreen(userId);
    if (!screen) return hasEnded || maybeRunAutoBackup(userId);
    await new Promise((resolve) => outsideCall(() => setTimeout(resolve, OFFER_DELAY_MS)));
    if (isHistoryComing()) return begin();
    if (!hasEnded) open(screen);
  }
  begin().catch((error) => console.warn('[Backup] restore check failed:', error.message));
  const endForeground = onForegroundChange((isOn) => isOn && maybeRunAutoBackup(userId));
  return () => {
    hasEnded = true;
    endForeground();
  };
}

async function findHistoryScreen(userId: string): Promise<HistoryScreen | null> {
  // The app ended while it received history. The screen resumes that, or shows how to get the
  // history.
  if ((await readPendingTransfer(userId))?.isLink) return '/devices/receive-transfer';
  return (await shouldOfferRestore(userId)) ? '/backup/restore' : null;
}

/** Never throws. Leaves the connection to a running call, and the backup then stays due. */
export async function maybeRunAutoBackup(userId: string): Promise<void> {
  await backupStoreReady();
  if (isAutoBackupRunning || callHolds('speaker') || !isAutoBackupDue(backupStatus(userId))) return;
  isAutoBackupRunning = true;
  try {
    if (await isBackupConfigured(userId)) await (await import('./backupService')).runBackup(userId);
  } catch (error) {
    // The screens show what the backup is waiting for.
    if (Object(error).reason !== 'waits')
      console.warn('[Backup] daily backup failed:', (error as Error).message);
  } finally {
    isAutoBackupRunning = false;
  }
}

export async function shouldOfferRestore(userId: string): Promise<boolean> {
  await backupStoreReady();
  // Offers a restore even if an earlier offer was dismissed, because messages were lost since then.
  const hasLost = () => hasLostChats(userId);
  if (await databaseService.safe('shouldOfferRestore', false, hasLost)) return true;
  const { restoreOfferHandled, methods } = backupStatus(userId);
  if (restoreOfferHandled || methods.length > 0 || (await isBackupConfigured(userId))) return false;
  if (databaseService.userId !== userId) return false;
  const messages = await databaseService.getLastMessages();
  if (!messages || !isSignedIn(userId)) return false;
  if (messages.size > 0) {
    dismissRestoreOffer(userId);
    return false;
  }
  // Without a response, the next start asks again.
  return (await getRemoteBackupInfo(userId).catch(() => null)) !== null;
}

export const dismissRestoreOffer = (userId: string): void =>
  useBackupStore.getState().update(userId, { restoreOfferHandled: true });
