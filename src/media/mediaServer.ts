import { FunctionsHttpError } from '@supabase/supabase-js';
import { SUPABASE_URL, supabase } from '@/core/backend';
import { fetchInTime } from '@/core/backendFetch';
import type { EncryptedAttachment } from './attachmentFormat';
import { functionError } from './functionError';
import { MediaUnavailableError } from './mediaTransfer';
import { MediaTooLargeError } from './uploadLimit';

/** An address for one file, with the headers that the request needs. */
export interface SignedAddress {
  url: string;
  headers?: Record<string, string>;
}

const CONFIRM_WAITS_MS = [800, 1600, 2400];

/** Registers a file for a conversation. Returns its id and the address for the upload. */
export async function createMedia(
  conversationId: string,
  { encryptedSize, hash }: EncryptedAttachment,
): Promise<{ mediaId: string; upload: SignedAddress }> {
  const answer = await mediaUpload({ action: 'create', conversationId, size: encryptedSize, hash });
  if (!answer.mediaId || !answer.upload?.url) throw unexpectedAnswer();
  return answer;
}

/**
 * Returns the id of the stored file. Retries, because the storage may need a moment to list the
 * file.
 */
export async function confirmMedia(mediaId: string): Promise<string> {
  let failure: unknown;
  for (const wait of CONFIRM_WAITS_MS) {
    try {
      const { objectId } = await mediaUpload({ action: 'confirm', mediaId });
      if (objectId) return objectId;
      failure = unexpectedAnswer();
    } catch (error) {
      if (!/not arrived/i.test(String(error))) throw error;
      failure = error;
    }
    await new Promise((resolve) => setTimeout(resolve, wait));
  }
  throw failure;
}

export async function findMedia(mediaId: string, signal: AbortSignal): Promise<SignedAddress> {
  const { data, error } = await supabase.auth.getSession();
  if (error) throw error;
  if (!data.session) throw new Error('Not signed in');
  const headers = { authorization: `Bearer ${data.session.access_token}` };
  const address = `${SUPABASE_URL}/functions/v1/media-download?id=${encodeURIComponent(mediaId)}`;
  const answer = await fetchInTime(`${address}&mode=url`, { headers, signal });
  if (answer.status === 404) throw new MediaUnavailableError();
  if (!answer.ok) throw new Error('Download failed. Please try again.');
  const { url } = await answer.json();
  // Without a separate address, the file is downloaded from this function itself.
  return url ? { url } : { url: address, headers };
}

async function mediaUpload(body: object) {
  const { data, error } = await supabase.functions.invoke('media-upload', { body });
  if (!error) return Object(data);
  const isTooLarge = error instanceof FunctionsHttpError && error.context.status === 413;
  throw isTooLarge
    ? new MediaTooLargeError()
    : new Error(await functionError(error, 'Upload failed'));
}

const unexpectedAnswer = () => new Error('Upload failed: unexpected response');
