/*
 * Gives a view the address of an attachment, and loads encrypted ones through decryptedUri.
 * Unencrypted attachments skip the effect and get their address from knownUri at once.
 */
import { useEffect, useState } from 'react';
import { failureText } from '../../backend/refusals';
import { DownloadBrokenOffError, decryptedUri, knownUri, type Openable } from './attachmentFiles';

interface Shown {
  /** Null while it is loading, and after a failure. */
  uri: string | null;
  error: string | null;
}

const RETRY_MS = 10_000;

/** Downloads and decrypts an attachment for a view. Retries until there is a connection. */
export function useAttachmentUri(attachment: Openable): Shown {
  // The effect depends on these strings, so a new object with the same values does not start
  // another load.
  const { url, name, enc: { key, nonce } = {} } = attachment;
  const [settled, setSettled] = useState<Shown & { url: string }>();

  useEffect(() => {
    if (!key || !nonce) return;
    let isWanted = true;
    let retry: ReturnType<typeof setTimeout>;
    const load = () =>
      decryptedUri({ url, name, enc: { key, nonce } }).then(
        (uri) => isWanted && setSettled({ url, uri, error: null }),
        (error) => {
          if (!isWanted) return;
          setSettled({ url, uri: null, error: failureText(error) });
          if (error instanceof DownloadBrokenOffError) retry = setTimeout(load, RETRY_MS);
        },
      );
    void load();
    // A late result must not replace that of a newer attachment, and no retry may run after the
    // view is gone.
    return () => {
      isWanted = false;
      clearTimeout(retry);
    };
  }, [url, name, key, nonce]);

  // A result for an earlier URL is ignored. Until the new one arrives, a file that is already
  // decrypted is shown at once.
  return key && settled?.url === url ? settled : { uri: knownUri(attachment), error: null };
}
