import { currentSession, type SessionSnapshot } from '@/core/auth/session';
import { wipe } from '@/core/crypto/bytes';
import { KeyedMutex } from '@/core/keyedMutex';
import { buildSnapshot } from '@/devices/snapshot/buildSnapshot';
import { importSnapshot } from '@/devices/snapshot/importSnapshot';
import { decodeSnapshot } from '@/devices/snapshot/snapshotFormat';
import { tx } from '@/i18n/phrases';
import { getSodium } from '@/platform/crypto/sodium';
import {
  type BackupConfig,
  isBackupConfigured,
  loadConfig,
  removeConfig,
  saveConfig,
} from './backupConfig';
import { type BackupStatus, backupStatus, backupStoreReady, useBackupStore } from './backupStore';
import { BackupError, damaged } from './format/backupError';
import { decryptBackup, encryptBackup } from './format/backupFile';
import {
  type BackupSlot,
  createPassphraseSlot,
  createRecoverySlot,
  generateBackupKey,
} from './format/keySlots';
import { parseRecoveryKey } from './format/recoveryKey';
import { claimBackup, findOthersBackup, uploadOwnBackup } from './ownBackups';
import type { Destination } from './places/backupPlace';
import { findBackups, PLACES } from './remoteBackup';

export const MAX_BACKUP_BYTES = 50 * 2 ** 20;

export interface BackupProgress {
  phase: 'deriving' | 'encrypting' | 'uploading';
  /** How much of the phase is done, from 0 to 1. Missing while unknown. */
  fraction?: number;
}

export interface BackupSecrets {
  passphrase?: string;
  /** As it is shown, or as the person has typed it. */
  recoveryKey?: string;
}

type OnProgress = (progress: BackupProgress) => void;

/**
 * Runs one task at a time for each account. Otherwise a backup with the old key could replace one
 * with the new key, or be stored after a deletion.
 */
const turns = new KeyedMutex();

/**
 * Turns backup on with a new key, so that the old secrets cannot open later backups. Backup stays
 * on even if the first one fails.
 */
export async function setupBackup(
  userId: string,
  { passphrase, recoveryKey }: BackupSecrets,
  onProgress?: OnProgress,
): Promise<void> {
  if (!passphrase && !recoveryKey)
    throw new BackupError('Choose a passphrase or a recovery key.', 'input');
  onProgress?.({ phase: 'deriving' });
  const sodium = await getSodium();
  const key = generateBackupKey(sodium);
  try {
    const slots: BackupSlot[] = [];
    if (passphrase) slots.push(await createPassphraseSlot(sodium, key, userId, passphrase));
    if (recoveryKey)
      slots.push(
        await createRecoverySlot(sodium, key, userId, parseRecoveryKey(sodium, recoveryKey)),
      );
    // These secrets cannot open an earlier backup, so it no longer counts as the last one.
    const last = { lastBackupAt: null, lastBackupBytes: null };
    await inTurn(userId, () => adopt(userId, { key: sodium.to_base64(key), slots }, last));
  } finally {
    wipe(key);
  }
  await runBackup(userId, onProgress);
}

export const runBackup = (userId: string, onProgress?: OnProgress): Promise<void> =>
  inTurn(userId, async (session) => {
    let outcome: Partial<BackupStatus> = {};
    try {
      const lastBackupBytes = await replaceBackup(session, onProgress);
      outcome = { lastBackupAt: new Date().toISOString(), lastBackupBytes, failure: null };
    } catch (error) {
      if (error instanceof BackupError && error.reason === 'input')
        outcome = { failure: { reason: error.message, at: new Date().toISOString() } };
      throw error;
    } finally {
      // Skipped if the device was erased during the backup.
      if (await isBackupConfigured(userId)) update(userId, outcome);
    }
  });

/** Returns the size of the new backup. */
async function replaceBackup(session: SessionSnapshot, onProgress?: OnProgress): Promise<number> {
  const { userId } = session;
  const config = await loadConfig(userId);
  if (!config) throw notSetUp();
  const { destination } = backupStatus(userId);
  await replacesNoOther(session, destination);
  const file = await writeBackup(session, config, onProgress);
  if (file.length > MAX_BACKUP_BYTES) throw tooLarge(file.length);
  // Erasing the device deletes the key together with the chats, so the new file may be empty.
  if (!(await isBackupConfigured(userId))) throw notSetUp();
  // Another device may have saved a backup while this one was written.
  await replacesNoOther(session, destination);
  onProgress?.({ phase: 'uploading' });
  await uploadOwnBackup(session, destination, file);
  return file.length;
}

/** Returns the number of rows. Later backups of this device open with the same secrets. */
export const restoreBackup = (
  userId: string,
  bytes: Uint8Array,
  secret: { passphrase: string } | { recoveryKey: string },
  onProgress?: (fraction: number) => void,
): Promise<number> =>
  inTurn(userId, async (session) => {
    const sodium = await getSodium();
    const opener =
      'passphrase' in secret
        ? secret
        : { recoverySecret: parseRecoveryKey(sodium, secret.recoveryKey) };
    const { header, plaintext, backupKey } = await decryptBackup(sodium, bytes, opener, userId);
    const config = { key: sodium.to_base64(backupKey), slots: header.slots };
    const snapshot = await decodeSnapshot(plaintext, userId).finally(() =>
      wipe(plaintext, backupKey),
    );
    if (snapshot.kind !== 'full') throw damaged();
    // If this fails, the next backup asks the person before it replaces the file.
    const files = await findBackups(userId).catch(() => []);
    const file = files.find(({ size }) => size === bytes.length);
    return importSnapshot(session, snapshot, onProgress, async () => {
      if (file) await claimBackup(session, file.source, file);
      await adopt(userId, config, {
        lastBackupAt: header.createdAt,
        lastBackupBytes: bytes.length,
        waitsFor: null,
      });
    });
  });

/** Turns backup off, unless the file should be deleted and that fails. */
export const turnOffBackup = (userId: string, deleteRemote: boolean): Promise<void> =>
  inTurn(userId, async () => {
    if (deleteRemote) await PLACES[backupStatus(userId).destination].remove(userId);
    await removeConfig(userId);
    const none = { lastBackupAt: null, lastBackupBytes: null, waitsFor: null, failure: null };
    update(userId, { ...none, methods: [] });
  });

export async function writeBackup(
  session: SessionSnapshot,
  { key, slots }: BackupConfig,
  onProgress?: OnProgress,
): Promise<Uint8Array> {
  const encrypting = (fraction: number) => onProgress?.({ phase: 'encrypting', fraction });
  encrypting(0);
  const sodium = await getSodium();
  const { bytes: plaintext, createdAt } = await buildSnapshot(session, 'full', encrypting);
  const backupKey = sodium.from_base64(key);
  const content = { backupKey, userId: session.userId, createdAt, slots, plaintext };
  return encryptBackup(sodium, content).finally(() => wipe(backupKey, plaintext));
}

async function replacesNoOther(session: SessionSnapshot, place: Destination): Promise<void> {
  if (await findOthersBackup(session, place))
    throw new BackupError('Another device has saved a backup. It was not replaced.', 'waits');
}

function inTurn<Result>(userId: string, work: (session: SessionSnapshot) => Promise<Result>) {
  return turns.run(userId, async () => {
    await backupStoreReady();
    return work(sessionOf(userId));
  });
}

function sessionOf(userId: string): SessionSnapshot {
  const session = currentSession();
  if (session?.userId !== userId) throw new Error('Not signed in');
  return session;
}

async function adopt(userId: string, config: BackupConfig, last: Partial<BackupStatus>) {
  // Throws if the device was erased during the work, so that no key is left on it.
  sessionOf(userId);
  await saveConfig(userId, config);
  const methods = config.slots.map(({ type }) => type);
  update(userId, { ...last, methods, restoreOfferHandled: true, failure: null });
}

const { update } = useBackupStore.getState();

const notSetUp = () => new BackupError('Backup is not set up on this device.', 'input');

const tooLarge = (bytes: number) =>
  new BackupError(
    tx(
      'Your chats are too large to back up ({{size}} MB; the limit is 50 MB). Clear old chats and try again.',
      { size: Math.round(bytes / 2 ** 20) },
    ),
    'input',
  );
