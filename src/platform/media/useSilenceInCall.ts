import type { VideoPlayer } from 'expo-video';
import { useLayoutEffect } from 'react';
import { useCallHold } from './callHold';

/** Mutes a video during a call. Its sound would take the phone's audio focus from the call. */
export function useSilenceInCall(player: VideoPlayer): void {
  const muted = useCallHold(({ speaker }) => speaker);
  useLayoutEffect(() => void Object.assign(player, { muted }), [player, muted]);
}
