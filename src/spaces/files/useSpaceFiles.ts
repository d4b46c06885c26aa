import { useEffect, useState } from 'react';
import { pickDocuments } from '@/platform/media/mediaPicker';
import { FilesNotReadyError } from '../backend/fileTree';
import { failureText, SpacesError } from '../backend/refusals';
import { spaceFiles } from '../state/files/spaceFiles';
import { useSpacesStore } from '../state/spacesStore';
import { uploadPicked } from './uploadPicked';
import { type Listed, useFolder } from './useFolder';

interface Listing extends Listed {
  /** The server's database lacks the migration for files. */
  isNotReady?: boolean;
}

const RETRY_MS = 10_000;

/**
 * Loads the files of a space. There are no events for changes, so the list is loaded again after
 * each change made here.
 */
export function useSpaceFiles(spaceId: string, folderId: string | null, onGone: () => void) {
  const ready = useSpacesStore((state) => state.ready);
  const run = useSpacesStore((state) => state.run);
  const keysReceived = useSpacesStore((state) => state.keysReceived);
  const [listing, setListing] = useState<Listing>({ entries: null, rest: null });
  const folder = useFolder(spaceId, folderId, listing, onGone);
  const [request, setRequest] = useState({ isRetry: false });
  const [busyLabel, setBusyLabel] = useState<string | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change and each key asks for the list again
  useEffect(() => {
    if (!ready) return;
    let isWanted = true;
    let retry: ReturnType<typeof setTimeout>;
    spaceFiles.list(spaceId).then(
      (listed) => isWanted && setListing(listed),
      (error) => {
        if (!isWanted) return;
        const isNotReady = error instanceof FilesNotReadyError;
        if (!isNotReady && !request.isRetry) useSpacesStore.getState().toast(failureText(error));
        // After a network error, retry instead of showing an empty list, because the files are
        // unknown.
        if (error instanceof SpacesError)
          setListing(({ entries, rest }) => ({ entries: entries ?? [], rest, isNotReady }));
        else retry = setTimeout(() => setRequest({ isRetry: true }), RETRY_MS);
      },
    );
    return () => {
      isWanted = false;
      clearTimeout(retry);
    };
  }, [ready, spaceId, request, keysReceived]);

  /** Returns whether the change was made. If not, the error was shown to the person. */
  async function change(work: () => Promise<unknown>, successText?: string): Promise<boolean> {
    const isDone = await run(() => work().then(() => true), successText);
    setRequest({ isRetry: false });
    return isDone ?? false;
  }

  async function upload(folderId: string | null) {
    const picked = await run(pickDocuments);
    if (!picked?.length) return;
    await change(() => uploadPicked(spaceId, folderId, picked, setBusyLabel));
    setBusyLabel(null);
  }

  return { ...folder, isNotReady: listing.isNotReady, busyLabel, change, upload };
}
