/*
 * Keeps the backup as one object per person in a storage bucket, under a path that starts with the
 * user id. The storage calls return their errors as values, so the methods here turn them into
 * exceptions.
 */
import { friendlyError, supabase } from '@/core/backend';
import { tx } from '@/i18n/phrases';
import { type BackupPlace, NoBackupError } from './backupPlace';
import { downloadBytes } from './downloadBytes';

export const BACKUP_BUCKET = 'halu-backups';
const FILE = 'backup.bin';
const ADDRESS_LIFE_S = 120;

const bucket = () => supabase.storage.from(BACKUP_BUCKET);
const backupPath = (userId: string) => `${userId}/${FILE}`;

export const haluCloud: BackupPlace = {
  async info(userId) {
    const { data, error } = await bucket().list(userId, { limit: 10, search: FILE });
    if (error) throw error;
    // Compares the whole name, so the result doesn't depend on how loosely `search` matches.
    const file = data.find(({ name }) => name === FILE);
    if (!file) return null;
    return { updatedAt: file.updated_at ?? file.created_at, size: file.metadata?.size ?? null };
  },

  async upload(userId, bytes) {
    // `upsert` replaces the object already at this path. Without it, the second backup would be
    // refused.
    const { error } = await bucket().upload(backupPath(userId), bytes, {
      contentType: 'application/octet-stream',
      // The option `cacheControl` accepts only seconds.
      headers: { 'cache-control': 'no-store' },
      upsert: true,
    });
    if (error) throw new Error(tx('Upload failed: {{reason}}', { reason: friendlyError(error) }));
  },

  async download(userId) {
    // The signed address carries its own permission, so `downloadBytes` needs no headers. It is
    // made anew for each download because it expires after 120 seconds.
    const { data, error } = await bucket().createSignedUrl(backupPath(userId), ADDRESS_LIFE_S);
    if (error?.statusCode === '404') throw new NoBackupError('No backup found for this account.');
    if (error) throw error;
    return downloadBytes(data.signedUrl, 'Download failed ({{status}})');
  },

  async remove(userId) {
    const { error } = await bucket().remove([backupPath(userId)]);
    if (error) throw error;
  },
};
