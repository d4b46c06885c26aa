import { useVideoPlayer, VideoView } from 'expo-video';
import { useEffect, useEffectEvent } from 'react';
import { StyleSheet } from 'react-native';
import { useSilenceInCall } from './useSilenceInCall';

interface BareVideoProps {
  uri: string;
  paused: boolean;
  /** Once it can play, and perhaps again. The length is 0 where it is not known. */
  onReady: (durationMs: number) => void;
  onError: () => void;
}

/** A whole video in what it lies in, played once, silently in a call. Its owner is its only control. */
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
      // The usual surface neither moves nor fades with the views around it.
      surfaceType="textureView"
      style={StyleSheet.absoluteFill}
    />
  );
}
