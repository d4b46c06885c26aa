import { callProcedure, friendlyError, generateUUID, SUPABASE_URL, supabase } from '@/core/backend';
import { readUriBytes } from '@/media/readUriBytes';
import { uploadBytes } from '@/media/uploadBytes';
import { getSodium } from '@/platform/crypto/sodium';
import { mimeOf, UNKNOWN_TYPE } from '../../model/attachment';
import type { AttachmentKey } from '../../model/message';
import type { Space } from '../../model/space';
import type { PickedFile } from '../fileTree';
import { SpacesError } from '../refusals';
import { sealFileBytes } from './keys/sealedFormats';

export interface Uploaded {
  url: string;
  /** The size in bytes, before encryption. */
  size: number;
  enc?: AttachmentKey;
}

/** Uploads a file of this device to the bucket. In a private space, it is encrypted first. */
export async function uploadObject(
  { id: spaceId, mode }: Space,
  use: 'attachment' | 'file',
  { uri, name, mime }: PickedFile,
  onSealed?: () => void,
): Promise<Uploaded> {
  const bytes = await readUriBytes(uri);
  const size = bytes.length;
  // Each attempt needs a new id, because stored files are never overwritten.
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
    url: await put(path, bytes, mimeOf(mime)),
    size,
  };
}

const BUCKET_URL = `${SUPABASE_URL}/storage/v1/object/public/space-media/`;

/**
 * Replaces the server's address in a file's URL. The uploader may reach the same server at another
 * address.
 */
export const reachableUrl = (url: string): string =>
  url.replace(/^[^?#]+?\/storage\/v1\/object\/public\/space-media\//, BUCKET_URL);

/** Returns null for URLs of other servers, because those would learn who views the file. */
export function ownObjectUrl(url: string): string | null {
  const reachable = reachableUrl(url);
  return reachable.startsWith(BUCKET_URL) ? reachable : null;
}

async function put(path: string, bytes: Uint8Array, contentType: string): Promise<string> {
  await callProcedure('space_begin_upload', { p_name: path, p_size: bytes.length });
  const bucket = supabase.storage.from('space-media');
  const { data, error } = await bucket.createSignedUploadUrl(path);
  if (error) throw new SpacesError('Upload failed: {{reason}}', { reason: friendlyError(error) });
  await uploadBytes(data.signedUrl, bytes, contentType);
  return bucket.getPublicUrl(path).data.publicUrl;
}
