/*
 * Plays a video with the browser's controls, mutes it while a call holds the speaker, and pauses
 * it on an interruption.
 */
import { useEffect, useRef } from 'react';
import { View } from 'react-native';
import { useCallHold } from './callHold';
import type * as phone from './VideoPlayer';
import { whenInterrupted } from './whenInterrupted';

export const VideoPlayer: typeof phone.VideoPlayer = ({ uri, style, onTap }) => {
  const video = useRef<HTMLVideoElement>(null);
  const isInCall = useCallHold(({ speaker }) => speaker);
  // The ref is read only when an interruption comes, so one subscription lasts for all addresses.
  useEffect(() => whenInterrupted(() => video.current?.pause()), []);
  return (
    <View style={style}>
      <video
        ref={video}
        src={uri}
        controls
        onPointerUp={onTap}
        autoPlay
        muted={isInCall}
        playsInline
        style={{ width: '100%', height: '100%' }}
      />
    </View>
  );
};
