import { forAccount } from './accountFiles';
import { putCiphertext, tempFile } from './mediaTransfer';

/**
 * Uploads bytes to a signed address of the storage. The client's own `upload` could wait for hours
 * on a dead connection, because its timeout grows with the size.
 */
export const uploadBytes = (
  signedUrl: string,
  bytes: Uint8Array,
  contentType: string,
): Promise<void> =>
  forAccount(async (account) => {
    const temp = tempFile(account);
    try {
      await temp.file.write(bytes);
      const headers = { 'content-type': contentType, 'cache-control': 'max-age=3600' };
      await putCiphertext(temp, signedUrl, account, headers);
    } finally {
      await temp.dispose();
    }
  });
