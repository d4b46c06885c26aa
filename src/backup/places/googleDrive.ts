/*
 * Keeps the backup as a file in the app data folder of the person's Google Drive, through Drive's
 * REST API. File ids are looked up by name on each use rather than kept on the device. Uploads
 * write into the newest file found, or into a new empty one, while reads skip files without
 * content. API requests go through `driveFetch`, which deals with refused access, and the code
 * here checks for other failures.
 */
import { SUPABASE_URL } from '@/core/backend';
import { tx } from '@/i18n/phrases';
import { compareDesc } from '@/messages/format/times';
import { type BackupPlace, NoBackupError } from './backupPlace';
import { downloadBytes } from './downloadBytes';
import { authorization, driveFetch, isDriveConnected } from './driveAccess';

export const DRIVE_BACKUP_NAME = 'halu-backup.bin';

const setting = process.env.EXPO_PUBLIC_GOOGLE_API_URL || 'https://www.googleapis.com';
/** A path is an address on the backend. */
const API = setting.startsWith('/') ? SUPABASE_URL + setting : setting;
const FILES = `${API}/drive/v3/files`;
const UPLOADS = `${API}/upload/drive/v3/files`;

const FOLDER = 'appDataFolder';
const TYPE = 'application/octet-stream';
/** Google recommends a single request only up to this size. */
const SIMPLE_UPLOAD_BYTES = 5_000_000;

interface DriveFile {
  id: string;
  /** A number as text. */
  size?: string;
  modifiedTime?: string;
}

/** Stores the backup in a folder of the person's own Drive that only this app can see. */
export const googleDrive: BackupPlace = {
  async info(userId) {
    // Without a connection the answer is null, like for an empty Drive, so asking for both places
    // doesn't fail for people who never connected one.
    const file = (await isDriveConnected(userId)) ? await findBackup(userId) : undefined;
    return file ? { updatedAt: file.modifiedTime ?? null, size: Number(file.size) } : null;
  },

  async upload(userId, bytes) {
    // Takes the newest file even if it is empty, so that a file left by a failed upload is filled
    // instead of joined by another.
    const id = (await findFiles(userId))[0]?.id ?? (await createFile(userId));
    const { ok, status } = await write(userId, id, bytes);
    if (!ok) throw new Error(tx('Upload to Google Drive failed ({{status}})', { status }));
  },

  async download(userId) {
    const file = await findBackup(userId);
    if (!file) throw new NoBackupError('No backup found in your Google Drive.');
    const refusal = 'Download from Google Drive failed ({{status}})';
    // The download doesn't go through `driveFetch`, so it needs the header from here and isn't
    // repeated with a new token after a 401.
    return downloadBytes(`${FILES}/${file.id}?alt=media`, refusal, await authorization(userId));
  },

  async remove(userId) {
    // Deletes the older files too. If one stayed, `findBackup` would return it as the current
    // backup.
    for (const { id } of await findFiles(userId)) {
      const response = await driveFetch(userId, `${FILES}/${id}`, { method: 'DELETE' });
      // A 404 means that the file is already gone, which is the wanted result.
      if (response.status !== 404) checked(response);
    }
  },
};

/** Skips empty files, which are left by failed uploads. */
async function findBackup(userId: string): Promise<DriveFile | undefined> {
  return (await findFiles(userId)).find(hasContent);
}

/**
 * A missing size becomes NaN, which is not greater than 0, so such a file counts as empty, like
 * one with the size "0".
 */
const hasContent = ({ size }: DriveFile) => Number(size) > 0;

/** Returns the newest first. Names are not unique, so two devices can have created a file each. */
async function findFiles(userId: string): Promise<DriveFile[]> {
  const q = encodeURIComponent(`name = '${DRIVE_BACKUP_NAME}' and trashed = false`);
  const query = `spaces=${FOLDER}&q=${q}&fields=files(id,size,modifiedTime)&pageSize=5`;
  const response = await driveFetch(userId, `${FILES}?${query}`);
  const files: DriveFile[] = (await checked(response).json()).files ?? [];
  return files.sort((one, other) => compareDesc(one.modifiedTime, other.modifiedTime));
}

async function createFile(userId: string): Promise<string> {
  const response = await driveFetch(userId, `${FILES}?fields=id`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ name: DRIVE_BACKUP_NAME, parents: [FOLDER], mimeType: TYPE }),
  });
  return (await checked(response).json()).id;
}

/**
 * Up to 5,000,000 bytes go in one request. For one byte more, a first request opens an upload
 * session and a second one sends all the bytes to the address from its `location` header. The
 * final response is returned unchecked, because `upload` reports its status.
 */
async function write(userId: string, id: string, bytes: Uint8Array): Promise<Response> {
  const content = { headers: { 'content-type': TYPE }, body: bytes as Uint8Array<ArrayBuffer> };
  if (bytes.length <= SIMPLE_UPLOAD_BYTES)
    return driveFetch(userId, `${UPLOADS}/${id}?uploadType=media`, { method: 'PATCH', ...content });
  const begun = await driveFetch(userId, `${UPLOADS}/${id}?uploadType=resumable`, {
    method: 'PATCH',
    headers: { 'content-type': 'application/json' },
    body: '{}',
  });
  const address = checked(begun).headers.get('location');
  if (!address) throw driveError(begun);
  return driveFetch(userId, address, { method: 'PUT', ...content });
}

function checked(response: Response): Response {
  if (response.ok) return response;
  throw driveError(response);
}

const driveError = ({ status }: Response) =>
  new Error(tx('Google Drive error ({{status}})', { status }));
