import { useEffect, useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { MessageMedia } from '@/core/storage/messageRecord';
import { getDecryptedUri } from './extensionMedia';

/** Downloads an attachment for a view. The last address is returned until there is a new one. */
export function useDecryptedUri(media?: MessageMedia) {
  const [uri, setUri] = useState<string>();
  const [error, setError] = useState<string>();
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt starts it again, and the id says which file it is
  useEffect(() => {
    if (!media) return;
    let isWanted = true;
    setError(undefined);
    getDecryptedUri(media).then(
      (address) => isWanted && setUri(address),
      (failure) => isWanted && setError(friendlyError(failure, 'Could not decrypt')),
    );
    return () => {
      isWanted = false;
    };
  }, [media?.mediaId, attempt]);

  return { uri, error, retry: () => setAttempt((count) => count + 1) };
}
