/*
 * Takes photos and records videos from a camera stream in the browser, and returns both as picked
 * files with an object URL. The caller opens the stream, shows it in a video element and passes
 * that element in, because the size of the result is read from it. Neither a photo nor a film ends
 * the stream, so the caller also has to close it.
 */
import type { PickedFile } from './pickedFile';
import { withTrackLengths } from './trackLengths';

/** In order of preference. Phones play the first type best. */
const VIDEO_TYPES = ['video/mp4;codecs=avc1.42E01E,mp4a.40.2', 'video/mp4', 'video/webm'];

/** Opens the camera without sound if the computer has no microphone. */
export const openCamera = (): Promise<MediaStream> =>
  navigator.mediaDevices
    .getUserMedia({ video: { width: 1280 }, audio: true })
    .catch(() => navigator.mediaDevices.getUserMedia({ video: true }));

export function closeCamera(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Takes a photo of the view's current frame. */
export async function takePhoto(view: HTMLVideoElement): Promise<PickedFile> {
  const { videoWidth: width, videoHeight: height } = view;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('2d')?.drawImage(view, 0, 0);
  const photo = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, 'image/jpeg', 0.9),
  );
  if (!photo) throw new Error('Could not take a photo from the camera');
  return { ...fileOf(photo), isVideo: false, width, height };
}

/** Starts recording. Returns a function that stops and returns the video. */
export function startFilm(view: HTMLVideoElement, stream: MediaStream): () => Promise<PickedFile> {
  // If no type is supported, this is undefined and the browser chooses a format.
  const mimeType = VIDEO_TYPES.find((type) => MediaRecorder.isTypeSupported(type));
  const recorder = new MediaRecorder(stream, { mimeType });
  // The recorder is started without an interval, so it delivers the whole film as one piece after
  // it stops.
  const film = new Promise<Blob>((resolve) =>
    recorder.addEventListener('dataavailable', ({ data }) => resolve(data)),
  );
  const startedAt = performance.now();
  recorder.start();
  return async () => {
    // Measured before stopping, so that the time for finishing the file doesn't count.
    const durationMs = performance.now() - startedAt;
    recorder.stop();
    const { videoWidth: width, videoHeight: height } = view;
    const content = await withTrackLengths(await film);
    if (content.size === 0) throw new Error('The recorded video is empty');
    return { ...fileOf(content), isVideo: true, width, height, durationMs };
  };
}

/**
 * Drops the codecs, so `video/mp4;codecs=avc1` becomes `video/mp4`.
 */
const fileOf = (content: Blob) => ({
  uri: URL.createObjectURL(content),
  mimeType: content.type.replace(/;.*/, ''),
  size: content.size,
});
