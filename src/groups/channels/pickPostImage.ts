import { t } from '@/i18n/translate';
import { canBeDrawn } from '@/media/choosePhotoOrVideo';
import { mayPickFrom, pickPhoto } from '@/platform/media/mediaPicker';
import { fileAt } from '@/platform/storage/files';
import { imageTypeOf } from './channelModel';
import type { PostImage } from './channelRepository';

/** The storage bucket refuses larger files. */
const MAX_IMAGE_BYTES = 10_485_760;

/** Returns null if the person cancels. The file is a copy, which the caller deletes. */
export async function pickPostImage(): Promise<PostImage | null> {
  if (!(await mayPickFrom('library'))) throw new Error(t('channels.photoPermission'));
  const photo = await pickPhoto();
  if (!photo) return null;
  const refusal =
    (photo.size ?? 0) > MAX_IMAGE_BYTES
      ? t('channels.photoTooBig')
      : !(await canBeDrawn(photo)) && "This photo can't be shown here. Try another one.";
  if (refusal) {
    await fileAt(photo.uri).delete();
    throw new Error(refusal);
  }
  return { uri: photo.uri, mimeType: imageTypeOf(photo.mimeType) };
}
