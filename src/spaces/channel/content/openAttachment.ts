import { friendlyError } from '@/core/backend';
import { forAccount } from '@/media/accountFiles';
import { sanitizeFileName, storableName } from '@/media/fileName';
import { mediaCache } from '@/media/mediaCache';
import { openLink } from '@/platform/system/otherApps';
import { shareFile } from '@/platform/system/shareFile';
import { useSpacesStore } from '../../backend/store/spacesStore';
import type { SpaceAttachment } from '../../model/message';

/**
 * Hands a file to another app. `uri` is where it can be read. Any member can write any address into
 * a message, so a file of this device is opened only if the device has decrypted or picked it.
 */
export async function openAttachment(
  { name, mime, enc }: Pick<SpaceAttachment, 'name' | 'mime' | 'enc'>,
  uri: string,
): Promise<void> {
  if (/^https?:\/\//i.test(uri)) return openLink(uri);
  const { backend, toast } = useSpacesStore.getState();
  // Where spaces live on the device, every file was picked on it.
  if (!enc && backend?.kind !== 'local') return;
  try {
    const fileName = storableName(sanitizeFileName(name) ?? 'file');
    const copy = await forAccount(({ userId }) => mediaCache.shareCopy(userId, uri, fileName));
    await shareFile(copy, mime);
  } catch (error) {
    toast(friendlyError(error));
  }
}
