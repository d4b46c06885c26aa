/*
 * Gives a view the address of an attachment. Without a key it is known at once; a sealed one goes
 * through `decryptedUri`, whose result is kept in state.
 */
import { useEffect, useState } from 'react';
import { failureText } from '../refusals';
import { decryptedUri, knownUri, type Openable } from './attachmentFiles';

interface Shown {
  /** Null while it is loading, and after a failure. */
  uri: string | null;
  error: string | null;
}

/** Downloads and opens a sealed attachment for a view. */
export function useAttachmentUri(attachment: Openable): Shown {
  // Key and nonce are taken out as strings, so that an equal but new `enc` object doesn't restart
  // the effect.
  const { url, name, enc: { key, nonce } = {} } = attachment;
  const [settled, setSettled] = useState<Shown & { url: string }>();

  useEffect(() => {
    if (!key || !nonce) return;
    let isWanted = true;
    decryptedUri({ url, name, enc: { key, nonce } }).then(
      (uri) => isWanted && setSettled({ url, uri, error: null }),
      (error) => isWanted && setSettled({ url, uri: null, error: failureText(error) }),
    );
    return () => {
      isWanted = false;
    };
  }, [url, name, key, nonce]);

  // A result for a former address is ignored. Until the new one settles, a file that was opened
  // before shows without waiting.
  return key && settled?.url === url ? settled : { uri: knownUri(attachment), error: null };
}
