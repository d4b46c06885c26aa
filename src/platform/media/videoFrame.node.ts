import { randomUUID } from '@/platform/crypto/random';
import { cacheFolder } from '@/platform/storage/files';
import { imageSize } from './images';
import type * as phone from './videoFrame';

/** In tests, a video is a text file with its size, like an image. */
export const firstVideoFrame: typeof phone.firstVideoFrame = async (uri) => {
  const size = await imageSize(uri);
  const frame = cacheFolder.folder('VideoThumbnails').file(randomUUID());
  await frame.copyFrom(uri);
  return { uri: frame.uri, ...size };
};
