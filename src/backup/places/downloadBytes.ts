import { type Phrase, tx } from '@/i18n/phrases';
import { forAccount } from '@/media/accountFiles';
import { tempFile } from '@/media/mediaTransfer';
import { HttpError } from '@/platform/network/httpError';
import { download } from '@/platform/network/transfers';

/**
 * Downloads to a temporary file first. Such a download fails if no more data arrives, where `fetch`
 * could wait forever.
 *
 * @param refusal the error if the server refuses, with a place for its `status`
 */
export const downloadBytes = (
  url: string,
  refusal: Phrase,
  headers?: Record<string, string>,
): Promise<Uint8Array> =>
  forAccount(async (account) => {
    const { file, dispose } = tempFile(account);
    try {
      await download(url, file, { headers, signal: account.signal, cache: 'no-store' });
      return await file.read();
    } catch (error) {
      throw error instanceof HttpError ? new Error(tx(refusal, { status: error.status })) : error;
    } finally {
      await dispose();
    }
  });
