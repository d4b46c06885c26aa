import { cacheFolder, fileAt } from '@/platform/storage/files';
import type * as phone from './images';

/** In tests, an image is a text file with its size, such as "4000 x 3000". */
export const imageSize: typeof phone.imageSize = async (uri) => {
  const text = new TextDecoder().decode(await fileAt(uri).read());
  const [, width, height] = /^(\d+) x (\d+)$/.exec(text) ?? [];
  if (!width || !height) throw new Error('This is no picture');
  return { width: Number(width), height: Number(height) };
};

export const scaledJpeg: typeof phone.scaledJpeg = async (uri, side) => {
  const { width, height } = await imageSize(uri);
  const scale = 'width' in side ? side.width / width : side.height / height;
  return btoa(`${width * scale} x ${height * scale}`);
};

/** Writes the arguments into the file instead of an image, so that tests can check them. */
export const squareWebp: typeof phone.squareWebp = async (_uri, part, side) => {
  const file = cacheFolder.file('square.webp');
  await file.write(JSON.stringify({ side, part }));
  return file.uri;
};

/** Returns the arguments after the first bytes of a JPEG, so that tests can check them. */
export const squareJpeg: typeof phone.squareJpeg = async (_uri, part, side, quality) =>
  `/9j/${btoa(JSON.stringify({ side, part, quality }))}`;
