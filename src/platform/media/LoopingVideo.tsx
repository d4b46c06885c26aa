import { useVideoPlayer, VideoView } from 'expo-video';
import { StyleSheet } from 'react-native';

interface LoopingVideoProps {
  uri: string;
  /** Shows only its first picture. */
  still?: boolean;
  fit?: 'contain' | 'cover';
}

/** A silent film that plays for ever and fills what it lies in, as GIFs do. */
export function LoopingVideo({ uri, still = false, fit = 'cover' }: LoopingVideoProps) {
  const player = useVideoPlayer(uri, (player) => {
    player.loop = true;
    player.muted = true;
    // Music that the person is listening to goes on.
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
