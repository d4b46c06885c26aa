import { randomUUID } from '@/platform/crypto/random';
import { cacheFolder } from '@/platform/storage/files';
import { imageSize } from './images';
import type * as phone from './videoFrame';

/** In tests, a video is written like a picture. */
export const firstVideoFrame: typeof phone.firstVideoFrame = async (uri) => {
  const size = await imageSize(uri);
  const frame = cacheFolder.folder('VideoThumbnails').file(randomUUID());
  await frame.copyFrom(uri);
  return { uri: frame.uri, ...size };
};
