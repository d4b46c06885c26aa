/*
 * Measures and scales pictures that are texts, so no image decoder is needed.
 */
import { fileAt } from './files';
import type * as phone from './images';

/** In tests, a picture is a text with its size, such as "4000 x 3000". */
export const imageSize: typeof phone.imageSize = async (uri) => {
  const text = new TextDecoder().decode(await fileAt(uri).read());
  const [, width, height] = /^(\d+) x (\d+)$/.exec(text) ?? [];
  if (!width || !height) throw new Error('This is no picture');
  return { width: Number(width), height: Number(height) };
};

export const scaledJpeg: typeof phone.scaledJpeg = async (uri, side) => {
  const { width, height } = await imageSize(uri);
  // One side is given and the other follows: for 4000 x 3000 and a width of 1000, the scale is
  // 0.25 and the result 1000 x 750.
  const scale = 'width' in side ? side.width / width : side.height / height;
  return btoa(`${width * scale} x ${height * scale}`);
};
