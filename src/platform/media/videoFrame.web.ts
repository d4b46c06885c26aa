/*
 * Takes the first picture of a video in the browser by loading it into a detached element, drawing
 * it on a canvas and encoding that as a JPEG.
 */
import type * as phone from './videoFrame';

export const firstVideoFrame: typeof phone.firstVideoFrame = async (uri, quality) => {
  const video = document.createElement('video');
  // Before `loadeddata`, there would be no frame to draw.
  await new Promise((resolve, reject) => {
    video.onloadeddata = resolve;
    video.onerror = () => reject(video.error);
    video.preload = 'auto';
    video.src = uri;
  });
  const { videoWidth: width, videoHeight: height } = video;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('2d')?.drawImage(video, 0, 0);
  video.removeAttribute('src');
  const frame = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, 'image/jpeg', quality),
  );
  // The canvas gives null if it has no area, as with a width of 0.
  if (!frame) throw new Error('The video has no picture');
  return { uri: URL.createObjectURL(frame), width, height };
};
