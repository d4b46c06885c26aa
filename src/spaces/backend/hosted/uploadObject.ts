import { callProcedure, friendlyError, generateUUID, SUPABASE_URL, supabase } from '@/core/backend';
import { forAccount } from '@/media/accountFiles';
import { putCiphertext, tempFile } from '@/media/mediaTransfer';
import { readUriBytes } from '@/media/readUriBytes';
import { getSodium } from '@/platform/crypto/sodium';
import { mimeOf, UNKNOWN_TYPE } from '../../model/attachment';
import type { AttachmentKey } from '../../model/message';
import type { Space } from '../../model/space';
import type { PickedFile } from '../fileTree';
import { SpacesError } from '../refusals';
import { sealFileBytes } from './keys/sealedFormats';

export interface Uploaded {
  url: string;
  /** Of the plain file. */
  size: number;
  enc?: AttachmentKey;
}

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
    url: await put(path, bytes, mimeOf(mime)),
    size,
  };
}

const BUCKET_URL = `${SUPABASE_URL}/storage/v1/object/public/space-media/`;

/** Its uploader may reach the backend under another name than this device does. */
export const reachableUrl = (url: string): string =>
  url.replace(/^[^?#]+?\/storage\/v1\/object\/public\/space-media\//, BUCKET_URL);

/** Null for any other address: its host would learn who looks. */
export function ownObjectUrl(url: string): string | null {
  const reachable = reachableUrl(url);
  return reachable.startsWith(BUCKET_URL) ? reachable : null;
}

async function put(path: string, bytes: Uint8Array, contentType: string): Promise<string> {
  await callProcedure('space_begin_upload', { p_name: path, p_size: bytes.length });
  const bucket = supabase.storage.from('space-media');
  // The client's own upload would wait for hours on a dead connection.
  const { data, error } = await bucket.createSignedUploadUrl(path);
  if (error) throw new SpacesError('Upload failed: {{reason}}', { reason: friendlyError(error) });
  await forAccount(async (account) => {
    const temp = tempFile(account);
    try {
      await temp.file.write(bytes);
      const headers = { 'content-type': contentType, 'cache-control': 'max-age=3600' };
      await putCiphertext(temp, data.signedUrl, account, headers);
    } finally {
      await temp.dispose();
    }
  });
  return bucket.getPublicUrl(path).data.publicUrl;
}
