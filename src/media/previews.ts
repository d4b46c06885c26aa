import { MAX_THUMB_LENGTH } from '@/messages/format/payload';
import { imageSize, scaledJpeg } from '@/platform/media/images';
import { firstVideoFrame } from '@/platform/media/videoFrame';
import { fileAt } from '@/platform/storage/files';

/** Length of the longer side, in pixels. */
const THUMB_SIDE = 48;
const THUMB_QUALITY = 0.6;
const FRAME_QUALITY = 0.7;

export interface Preview {
  /** A small JPEG in base64, which is sent inside the message. */
  thumb?: string;
  width?: number;
  height?: number;
}

/** Never fails, because an attachment can be sent without a preview. */
export async function imagePreview(uri: string, width = 0, height = 0): Promise<Preview> {
  try {
    const size = width && height ? { width, height } : await imageSize(uri);
    const side = size.width >= size.height ? { width: THUMB_SIDE } : { height: THUMB_SIDE };
    const thumb = await scaledJpeg(uri, side, THUMB_QUALITY);
    return thumb.length <= MAX_THUMB_LENGTH ? { thumb, ...size } : size;
  } catch (error) {
    console.warn('[thumbnails] image preview failed:', error);
    return { width, height };
  }
}

/** A preview with the first frame of a video. */
export async function videoPreview(uri: string, width = 0, height = 0): Promise<Preview> {
  try {
    const frame = await firstVideoFrame(uri, FRAME_QUALITY);
    const preview = await imagePreview(frame.uri, frame.width || width, frame.height || height);
    await fileAt(frame.uri).delete();
    return preview;
  } catch (error) {
    console.warn('[thumbnails] video preview failed:', error);
    return { width, height };
  }
}
