import { t } from '@/i18n/translate';
import { imageSize } from '@/platform/media/images';
import { type PickSource, pickPhotoOrVideo, takesOneKind } from '@/platform/media/mediaPicker';
import type { PickedFile } from '@/platform/media/pickedFile';
import { type DialogButton, showDialog } from '@/platform/system/dialogs';

/**
 * Lets the person choose a photo or video. Asks for the kind first where the picker has to know it.
 * Returns null if the person cancels.
 */
export async function choosePhotoOrVideo(
  source: PickSource,
  maxVideoSeconds?: number,
): Promise<PickedFile | null> {
  if (!takesOneKind(source)) return pickPhotoOrVideo(source, maxVideoSeconds);
  const cancel: DialogButton = { label: t('common.cancel'), style: 'cancel' };
  const video: DialogButton = { label: t('media.video') };
  const photo: DialogButton = { label: t('media.photo') };
  const title = t('thread.camera');
  const pressed = await showDialog({ title, buttons: [cancel, video, photo] });
  if (pressed !== video && pressed !== photo) return null;
  return pickPhotoOrVideo(source, maxVideoSeconds, [pressed === video ? 'videos' : 'images']);
}

/**
 * Whether this device can show a photo, because browsers differ in the formats that they support.
 * If the width is known, the photo was already decoded.
 */
export async function canBeDrawn({ uri, width }: PickedFile): Promise<boolean> {
  return Boolean(width || (await imageSize(uri).catch(() => null)));
}
