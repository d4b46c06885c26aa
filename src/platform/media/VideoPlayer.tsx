import { useVideoPlayer, VideoView } from 'expo-video';
import type { StyleProp, ViewStyle } from 'react-native';

interface VideoPlayerProps {
  uri: string;
  style?: StyleProp<ViewStyle>;
}

/** A whole video with the controls of the system. It plays as soon as it is there. */
export function VideoPlayer({ uri, style }: VideoPlayerProps) {
  const player = useVideoPlayer(uri, (created) => created.play());
  return <VideoView player={player} contentFit="contain" nativeControls style={style} />;
}
