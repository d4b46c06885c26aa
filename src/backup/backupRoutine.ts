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

/** The list of chats is on the screen by then. */
const OFFER_DELAY_MS = 600;

let isAutoBackupRunning = false;

/** Where a new device gets its chats. */
export type HistoryScreen = '/backup/restore' | '/devices/receive-transfer';

/** Opens it when chats are missing, and keeps the daily backup. Gives the function that ends it. */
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
  // The app has ended while history came. The screen goes on, or says how to get it.
  if ((await readPendingTransfer(userId))?.isLink) return '/devices/receive-transfer';
  return (await shouldOfferRestore(userId)) ? '/backup/restore' : null;
}

/** Never fails. It leaves the line to a call, and stays due. */
export async function maybeRunAutoBackup(userId: string): Promise<void> {
  await backupStoreReady();
  if (isAutoBackupRunning || callHolds('speaker') || !isAutoBackupDue(backupStatus(userId))) return;
  isAutoBackupRunning = true;
  try {
    if (await isBackupConfigured(userId)) await (await import('./backupService')).runBackup(userId);
  } catch (error) {
    // The screens say what it waits for.
    if (Object(error).reason !== 'waits')
      console.warn('[Backup] daily backup failed:', (error as Error).message);
  } finally {
    isAutoBackupRunning = false;
  }
}

export async function shouldOfferRestore(userId: string): Promise<boolean> {
  await backupStoreReady();
  // Whatever was offered before: messages were lost since, and the person has to know.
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
  // Without an answer, the next start asks again.
  return (await getRemoteBackupInfo(userId).catch(() => null)) !== null;
}

export const dismissRestoreOffer = (userId: string): void =>
  useBackupStore.getState().update(userId, { restoreOfferHandled: true });
