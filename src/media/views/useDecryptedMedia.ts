import { useEffect, useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { mediaRepository } from '../mediaRepository';
import type { MediaPhase } from '../mediaTransfer';

interface DecryptedMedia {
  /** The address of the decrypted file, once this device has it. */
  uri: string | null;
  /** From 0 to 1 while it is being downloaded, otherwise null. */
  progress: number | null;
  /** Why the last download failed. */
  error: string | null;
  /**
   * Downloads the file, or waits for a running download. Returns the address, or null after a
   * failure.
   */
  load(): Promise<string | null>;
}

/** Wait before a download, because files that the person only scrolls past are not needed. */
const AUTO_LOAD_AFTER_MS = 200;

/** The file of one attachment. With `autoLoad`, the first download starts by itself. */
export function useDecryptedMedia(
  media: NonNullable<MessageRecord['media']>,
  autoLoad: boolean,
): DecryptedMedia {
  const [uri, setUri] = useState(() => mediaRepository.findCached(media));
  const [progress, setProgress] = useState<number | null>(null);
  const [error, setError] = useState<string | null>(null);

  async function load() {
    setError(null);
    setProgress(0);
    try {
      const address = await mediaRepository.downloadDecrypted(media, {
        onProgress: (phase, fraction) => setProgress(shareOf(phase, fraction)),
      });
      setUri(address);
      return address;
    } catch (failure) {
      setError(friendlyError(failure, 'Could not load media'));
      return null;
    } finally {
      setProgress(null);
    }
  }

  const isWanted = autoLoad && !uri && !error && progress === null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: `load` is new with every drawing
  useEffect(() => {
    if (!isWanted) return;
    const start = setTimeout(load, AUTO_LOAD_AFTER_MS);
    return () => clearTimeout(start);
  }, [isWanted]);

  return { uri, progress, error, load };
}

/** The total progress from 0 to 1. Downloading is 80%, because it takes most of the time. */
export const shareOf = (phase: MediaPhase, fraction: number) =>
  phase === 'decrypting' ? 0.8 + 0.2 * fraction : 0.8 * fraction;
