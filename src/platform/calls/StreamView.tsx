import { StyleSheet } from 'react-native';
import { type MediaStream as NativeStream, RTCView } from 'react-native-webrtc';

export interface StreamViewProps {
  stream: MediaStream;
  objectFit: 'cover' | 'contain';
  mirror: boolean;
  /** 1 for a picture that lies over another. */
  zOrder: number;
}

/** Fills its parent with the picture of a stream, without its sound. */
export function StreamView({ stream, ...props }: StreamViewProps) {
  const streamURL = (stream as unknown as NativeStream).toURL();
  return <RTCView {...props} streamURL={streamURL} style={StyleSheet.absoluteFill} />;
}
