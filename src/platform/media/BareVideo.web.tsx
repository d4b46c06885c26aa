import { useEffect, useRef } from 'react';
import type * as phone from './BareVideo';
import { useCallHold } from './callHold';

export const BareVideo: typeof phone.BareVideo = ({ uri, paused, onReady, onError }) => {
  const video = useRef<HTMLVideoElement>(null);
  const isInCall = useCallHold(({ speaker }) => speaker);
  useEffect(() => {
    if (paused) video.current?.pause();
    else if (video.current) play(video.current);
  }, [paused]);

  return (
    <video
      ref={video}
      src={uri}
      muted={isInCall}
      playsInline
      onCanPlay={({ currentTarget: { duration } }) =>
        onReady(Number.isFinite(duration) ? duration * 1000 : 0)
      }
      onError={onError}
      style={{ position: 'absolute', inset: 0, width: '100%', height: '100%' }}
    />
  );
};

function play(video: HTMLVideoElement) {
  video.play().catch(({ name }) => {
    // Other errors mean that the video was paused, or are reported by `onError`. Browsers refuse
    // sound until the person has interacted with the page, so retry without sound.
    if (name !== 'NotAllowedError' || video.muted) return;
    video.muted = true;
    play(video);
  });
}
