import { ImageManipulator, SaveFormat, type SaveOptions } from 'expo-image-manipulator';
import { fileAt } from '@/platform/storage/files';

/** Decodes the whole image, so use this only if the size is not known from elsewhere. */
export async function imageSize(uri: string): Promise<{ width: number; height: number }> {
  const work = ImageManipulator.manipulate(uri);
  const image = await work.renderAsync();
  const { width, height } = image;
  image.release();
  work.release();
  return { width, height };
}

/** Returns the image as a JPEG in base64, scaled proportionally to the given side. */
export async function scaledJpeg(
  uri: string,
  side: { width: number } | { height: number },
  quality: number,
): Promise<string> {
  // Decode at a reduced size, because large photos would use too much memory.
  const [longest] = Object.values(side).map((length) => 4 * length);
  const work = ImageManipulator.manipulate(uri, { maxWidth: longest, maxHeight: longest });
  const image = await work.resize(side).renderAsync();
  const saved = await image.saveAsync({ format: SaveFormat.JPEG, compress: quality, base64: true });
  image.release();
  work.release();
  await fileAt(saved.uri).delete();
  return saved.base64 ?? '';
}

interface Part {
  originX: number;
  originY: number;
  width: number;
  height: number;
}

/** Returns a part of the image, or all of it, as a square JPEG in base64. */
export async function squareJpeg(
  uri: string,
  part: Part | null,
  side: number,
  quality: number,
): Promise<string> {
  const saved = await saveSquare(uri, part, side, {
    format: SaveFormat.JPEG,
    compress: quality,
    base64: true,
  });
  await fileAt(saved.uri).delete();
  return saved.base64 ?? '';
}

/**
 * Returns a part of the image, or all of it, as a square WebP file, which the caller has to move or
 * delete.
 */
export async function squareWebp(
  uri: string,
  part: Part | null,
  side: number,
  quality: number,
): Promise<string> {
  return (await saveSquare(uri, part, side, { format: SaveFormat.WEBP, compress: quality })).uri;
}

async function saveSquare(uri: string, part: Part | null, side: number, options: SaveOptions) {
  const work = ImageManipulator.manipulate(uri);
  if (part) work.crop(part);
  const image = await work.resize({ width: side, height: side }).renderAsync();
  const saved = await image.saveAsync(options);
  image.release();
  work.release();
  return saved;
}
