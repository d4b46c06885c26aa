import { StyleSheet } from 'react-native';
import { type MediaStream as NativeStream, RTCView } from 'react-native-webrtc';

export interface StreamViewProps {
  stream: MediaStream;
  objectFit: 'cover' | 'contain';
  mirror: boolean;
  /** 1 for a video that is shown on top of another one. */
  zOrder: number;
}

/** Fills its parent with the video of a stream. Plays no sound. */
export function StreamView({ stream, ...props }: StreamViewProps) {
  const streamURL = (stream as unknown as NativeStream).toURL();
  return <RTCView {...props} streamURL={streamURL} style={StyleSheet.absoluteFill} />;
}
