import { useVideoPlayer, VideoView } from 'expo-video';
import { StyleSheet } from 'react-native';

interface LoopingVideoProps {
  uri: string;
  /** Shows only the first frame. */
  still?: boolean;
  fit?: 'contain' | 'cover';
}

/** Plays a silent video in a loop, like a GIF. Fills its parent. */
export function LoopingVideo({ uri, still = false, fit = 'cover' }: LoopingVideoProps) {
  const player = useVideoPlayer(uri, (player) => {
    player.loop = true;
    player.muted = true;
    // Music from other apps continues.
    player.audioMixingMode = 'mixWithOthers';
    if (!still) player.play();
  });
  return (
    <VideoView
      player={player}
      nativeControls={false}
      contentFit={fit}
      style={StyleSheet.absoluteFill}
    />
  );
}
