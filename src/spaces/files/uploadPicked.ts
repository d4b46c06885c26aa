import { t } from '@/i18n/translate';
import type { PickedFile } from '@/platform/media/pickedFile';
import { MAX_FILE_BYTES } from '../backend/fileTree';
import { UNKNOWN_TYPE } from '../model/attachment';
import { dropPicked } from '../state/files/dropPicked';
import { spaceFiles } from '../state/files/spaceFiles';
import { useSpacesStore } from '../state/spacesStore';

/**
 * Uploads files one after the other, and stops at the first error. Calls `onStep` with a text that
 * shows the progress.
 */
export async function uploadPicked(
  spaceId: string,
  folderId: string | null,
  picked: PickedFile[],
  onStep: (text: string) => void,
): Promise<void> {
  const { backend, toast } = useSpacesStore.getState();
  let uploaded = 0;
  try {
    for (const [index, { uri, size, mimeType, fileName: name = '' }] of picked.entries()) {
      if ((size ?? 0) > MAX_FILE_BYTES) {
        toast(t('spaces.files.tooBig', { name }));
        continue;
      }
      onStep(picked.length > 1 ? `${index + 1}/${picked.length} · ${name}` : name);
      const file = { uri, name, size, mime: mimeType || UNKNOWN_TYPE };
      await spaceFiles.upload(spaceId, folderId, file, (step) => onStep(`${step} ${name}`));
      uploaded++;
    }
  } finally {
    // Delete the picked copies, unless spaces are stored on the device. Then the copies are the
    // stored files.
    if (backend?.kind !== 'local') void dropPicked(picked.map(({ uri }) => ({ url: uri })));
  }
  if (uploaded > 0) toast(t('spaces.files.uploaded'), 'success');
}
