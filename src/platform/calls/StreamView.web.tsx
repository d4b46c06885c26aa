/*
 * Plays a stream without sound in a video element that fills its positioned parent.
 */
import { useEffect, useRef } from 'react';
import type { StreamViewProps } from './StreamView';

export function StreamView({ stream, objectFit, mirror }: StreamViewProps) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    // A stream has no address for `src`, so it is assigned once the element exists.
    if (video.current) video.current.srcObject = stream;
  }, [stream]);

  const transform = mirror ? 'scaleX(-1)' : undefined;
  return (
    <video
      ref={video}
      autoPlay
      muted
      playsInline
      style={{ position: 'absolute', width: '100%', height: '100%', objectFit, transform }}
    />
  );
}
