import { middleSquare } from '@/media/middleSquare';
import { squareJpeg } from '@/platform/media/images';
import { mayPickFrom, pickSquarePhoto } from '@/platform/media/mediaPicker';
import { fileAt } from '@/platform/storage/files';
import { pictureOf } from './picture';

const SIDE = 256;
const QUALITIES = [0.7, 0.5, 0.3];

/** Lets the person pick a photo for a group, channel or community. Returns null if they cancel. */
export async function pickAvatarDataUri(): Promise<string | null> {
  if (!(await mayPickFrom('library')))
    throw new Error('Allow photo library access in Settings to choose a photo.');
  const photo = await pickSquarePhoto();
  if (!photo) return null;
  try {
    // Use the middle of the photo, because browsers don't let the person crop it.
    const part = middleSquare(photo.width, photo.height);
    for (const quality of QUALITIES) {
      const jpeg = await squareJpeg(photo.uri, part, SIDE, quality);
      const picture = pictureOf(`data:image/jpeg;base64,${jpeg.replace(/\s/g, '')}`);
      if (picture) return picture;
    }
    throw new Error("That photo couldn't be made small enough. Try another one.");
  } finally {
    await fileAt(photo.uri).delete();
  }
}
