import { useVideoPlayer, VideoView } from 'expo-video';
import { useEffect, useEffectEvent } from 'react';
import { StyleSheet } from 'react-native';
import { useSilenceInCall } from './useSilenceInCall';

interface BareVideoProps {
  uri: string;
  paused: boolean;
  /** Called when the video can play, possibly more than once. The duration is 0 if unknown. */
  onReady: (durationMs: number) => void;
  onError: () => void;
}

/** Plays a whole video once, without controls, and fills its parent. Muted during a call. */
export function BareVideo({ uri, paused, onReady, onError }: BareVideoProps) {
  const player = useVideoPlayer(uri);
  useSilenceInCall(player);
  const tell = useEffectEvent((status: string) => {
    if (status === 'readyToPlay') onReady(Math.max(0, player.duration * 1000));
    if (status === 'error') onError();
  });

  useEffect(() => {
    tell(player.status);
    const listening = player.addListener('statusChange', ({ status }) => tell(status));
    return () => listening.remove();
  }, [player]);

  useEffect(() => {
    if (paused) player.pause();
    else player.play();
  }, [player, paused]);

  return (
    <VideoView
      player={player}
      nativeControls={false}
      contentFit="contain"
      // The default surface doesn't follow when the views around it move or fade.
      surfaceType="textureView"
      style={StyleSheet.absoluteFill}
    />
  );
}
