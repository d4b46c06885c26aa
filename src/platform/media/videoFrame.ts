import { getThumbnailAsync } from 'expo-video-thumbnails';

export interface VideoFrame {
  /** A temporary file, which the caller has to delete. */
  uri: string;
  width: number;
  height: number;
}

export const firstVideoFrame = (uri: string, quality: number): Promise<VideoFrame> =>
  getThumbnailAsync(uri, { time: 0, quality });
