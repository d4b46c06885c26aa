import { generateUUID, supabase } from '@/core/backend';
import { readUriBytes } from '@/media/readUriBytes';
import { getSodium } from '@/platform/crypto/sodium';
import { mimeOf, UNKNOWN_TYPE } from '../../model/attachment';
import type { AttachmentKey } from '../../model/message';
import type { Space } from '../../model/space';
import type { PickedFile } from '../files/fileTree';
import { SpacesError } from '../refusals';
import { sealFileBytes } from './keys/sealedFormats';

export interface Uploaded {
  url: string;
  /** Of the plain file. */
  size: number;
  enc?: AttachmentKey;
}

/** A browser would run these; stored as mere bytes, they are downloaded. */
const ACTIVE_TYPES = /html|xml$|script/i;

/** Puts a file of this device into the bucket, sealed in a private space. */
export async function uploadObject(
  { id: spaceId, mode }: Space,
  use: 'attachment' | 'file',
  { uri, name, mime }: PickedFile,
  onSealed?: () => void,
): Promise<Uploaded> {
  const bytes = await readUriBytes(uri);
  const size = bytes.length;
  // New for each try: objects are never overwritten.
  const id = generateUUID();
  if (mode !== 'community') {
    const { data, enc } = sealFileBytes(await getSodium(), bytes);
    onSealed?.();
    const path = `${spaceId}/${use === 'file' ? 'f' : 'e'}/${id}`;
    return { url: await put(path, data, UNKNOWN_TYPE), size, enc };
  }
  const safeName = name.replace(/[^\w.-]/g, '_').slice(-200);
  const path = `${spaceId}/${use === 'file' ? 'f/' : ''}${id}-${safeName}`;
  return {
    url: await put(path, bytes, ACTIVE_TYPES.test(mime) ? UNKNOWN_TYPE : mimeOf(mime)),
    size,
  };
}

async function put(path: string, bytes: Uint8Array, contentType: string): Promise<string> {
  const bucket = supabase.storage.from('space-media');
  const { error } = await bucket.upload(path, bytes, { contentType });
  if (error) throw new SpacesError('Upload failed: {{reason}}', { reason: error.message });
  return bucket.getPublicUrl(path).data.publicUrl;
}
