/*
 * Keeps the backup settings screen in step with where backups go and which ones exist. `refresh`
 * gathers this on every focus, and each completed change calls it again, so the values on screen
 * are read anew and not adjusted by hand. The destination itself lives in the backup store, which
 * the functions update before they refresh.
 */
import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { connectGoogleDrive } from '@/core/auth/googleSignIn';
import { currentSession } from '@/core/auth/session';
import { friendlyError } from '@/core/backend';
import { tx } from '@/i18n/phrases';
import { showDialog } from '@/platform/system/dialogs';
import { notify } from '@/ui/dialogs';
import { isBackupConfigured } from '../backupConfig';
import { turnOffBackup } from '../backupService';
import { backupStatus, useBackupStore } from '../backupStore';
import { findOthersBackup } from '../ownBackups';
import type { Destination } from '../places/backupPlace';
import { disconnectDrive, isDriveConnected } from '../places/driveAccess';
import { findBackups, type RemoteBackupInfo } from '../remoteBackup';

const MOVED = {
  drive: 'New backups go to your Google Drive. Back up now to copy your chats there.',
  halu: 'New backups go to Halu cloud. Back up now to copy your chats there.',
} as const;

const KEEP = {
  drive: 'Keep the backup in Google Drive',
  halu: 'Keep the backup on the server',
} as const;

/** Where backups are saved and found, with functions that change that. */
export function useBackupPlaces(userId: string) {
  // Null until the first refresh has answered, which is different from knowing that backup is off.
  const [here, setHere] = useState<{ isConfigured: boolean; hasDrive: boolean } | null>(null);
  const [remote, setRemote] = useState<RemoteBackupInfo | null>(null);
  const update = useBackupStore((state) => state.update);

  const refresh = useCallback(async () => {
    const [isConfigured, hasDrive] = await Promise.all([
      isBackupConfigured(userId),
      isDriveConnected(userId),
    ]);
    setHere({ isConfigured, hasDrive });
    // If this fails, no restore is offered.
    const files = isConfigured ? [] : await findBackups(userId).catch(() => []);
    // Read after the requests, so a destination that changed in the meantime is respected.
    const { destination } = backupStatus(userId);
    // Prefers the backup at the current destination. If that is `drive` but the only file is in
    // `halu`, the one in `halu` is offered. With backup configured the list is empty, so this
    // becomes null.
    setRemote(files.find(({ source }) => source === destination) ?? files[0] ?? null);
    if (!isConfigured) return;
    const session = currentSession();
    if (session) await findOthersBackup(session, destination).catch(() => {});
  }, [userId]);
  // `void` makes the callback return undefined. A focus effect treats a returned value as its
  // cleanup function, so the promise must not be returned.
  useFocusEffect(useCallback(() => void refresh(), [refresh]));

  /** Drive can be chosen again to reconnect it. */
  async function chooseDestination(destination: Destination) {
    // Before the first refresh `here` is null, which counts as not connected. If connecting yields
    // nothing truthy, the destination stays as it was.
    if (destination === 'drive' && !here?.hasDrive && !(await connect())) return;
    // Compared before the update below, which would make both sides equal. Reconnecting the same
    // place therefore shows no message about a move.
    const hasMoved = destination !== backupStatus(userId).destination;
    // The next daily backup may succeed in the new place.
    update(userId, { destination, failure: null });
    if (hasMoved && here?.isConfigured)
      notify(tx('Backup location changed'), tx(MOVED[destination]));
    await refresh();
  }

  async function unlinkDrive() {
    // Comes first, so if disconnecting throws, the stored destination is left alone.
    await disconnectDrive(userId);
    update(userId, { destination: 'halu', failure: null });
    await refresh();
  }

  async function turnOff() {
    // The dialog's answer is compared with these objects by identity, so the same ones must be
    // passed as buttons. Cancel matches neither and changes nothing.
    const keep = { label: tx(KEEP[backupStatus(userId).destination]) };
    const remove = { label: tx('Delete the backup too'), style: 'destructive' } as const;
    const chosen = await showDialog({
      title: tx('Turn off backup'),
      message: tx('Stop backing up from this device?'),
      buttons: [{ label: tx('Cancel'), style: 'cancel' }, keep, remove],
    });
    if (chosen !== keep && chosen !== remove) return;
    // A failure is shown and then counts as handled, so the refresh below runs in either case.
    await turnOffBackup(userId, chosen === remove).catch((error) =>
      notify(
        tx(chosen === remove ? 'Could not delete the backup' : 'Turn off backup'),
        friendlyError(error),
      ),
    );
    await refresh();
  }

  return { here, remote, chooseDestination, unlinkDrive, turnOff };
}

/**
 * Shows a failure itself and doesn't reject, so the caller only has to test the result.
 */
const connect = () =>
  connectGoogleDrive().catch((error) => notify(tx('Google Drive'), friendlyError(error)));
