import { useEffect, useState } from 'react';
import { pickDocuments } from '@/platform/media/mediaPicker';
import { FilesNotReadyError } from '../../backend/files/fileTree';
import { spaceFiles } from '../../backend/files/spaceFiles';
import { failureText } from '../../backend/refusals';
import { useSpacesStore } from '../../backend/store/spacesStore';
import type { SpaceFile } from '../../model/message';
import { uploadPicked } from './uploadPicked';

interface Listing {
  /** Null until the first answer. */
  entries: SpaceFile[] | null;
  /** The server keeps no files. */
  isNotReady?: boolean;
}

/** The files of one space. Nobody tells of changes, so they are listed anew after each own one. */
export function useSpaceFiles(spaceId: string) {
  const ready = useSpacesStore((state) => state.ready);
  const run = useSpacesStore((state) => state.run);
  const keysReceived = useSpacesStore((state) => state.keysReceived);
  const [listing, setListing] = useState<Listing>({ entries: null });
  const [changes, setChanges] = useState(0);
  const [busyLabel, setBusyLabel] = useState<string | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change and each key asks for the list again
  useEffect(() => {
    if (!ready) return;
    let isWanted = true;
    spaceFiles.list(spaceId).then(
      (entries) => isWanted && setListing({ entries }),
      (error) => {
        if (!isWanted) return;
        const isNotReady = error instanceof FilesNotReadyError;
        if (!isNotReady) useSpacesStore.getState().toast(failureText(error));
        setListing(({ entries }) => ({ entries: entries ?? [], isNotReady }));
      },
    );
    return () => {
      isWanted = false;
    };
  }, [ready, spaceId, changes, keysReceived]);

  /** Whether it was done. If not, the person has been told why. */
  async function change(work: () => Promise<unknown>, successText?: string): Promise<boolean> {
    const isDone = await run(() => work().then(() => true), successText);
    setChanges((count) => count + 1);
    return isDone ?? false;
  }

  async function upload(folderId: string | null) {
    const picked = await run(pickDocuments);
    if (!picked?.length) return;
    await change(() => uploadPicked(spaceId, folderId, picked, setBusyLabel));
    setBusyLabel(null);
  }

  return { ...listing, busyLabel, change, upload };
}
