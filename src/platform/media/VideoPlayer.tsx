import { useVideoPlayer, VideoView } from 'expo-video';
import { useEffect, useRef } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { useSilenceInCall } from './useSilenceInCall';
import { whenInterrupted } from './whenInterrupted';

interface VideoPlayerProps {
  uri: string;
  style?: StyleProp<ViewStyle>;
  onTap?: () => void;
}

const TAP_MS = 250;

/**
 * A whole video with the controls of the system. It plays as soon as it is there. A call that comes and
 * the lock pause it, and during a call it is silent.
 */
export function VideoPlayer({ uri, style, onTap }: VideoPlayerProps) {
  const player = useVideoPlayer(uri);
  useSilenceInCall(player);
  useEffect(() => {
    player.play();
    return whenInterrupted(() => player.pause());
  }, [player]);
  const touchedAt = useRef(0);
  // Touches are only watched: the system's controls get them all the same.
  return (
    <View
      style={style}
      onTouchStart={({ nativeEvent }) => {
        touchedAt.current = nativeEvent.timestamp;
      }}
      onTouchEnd={({ nativeEvent }) => {
        if (nativeEvent.timestamp - touchedAt.current < TAP_MS) onTap?.();
        // The video's view reports each touch a second time.
        touchedAt.current = -Infinity;
      }}
    >
      <VideoView
        player={player}
        contentFit="contain"
        nativeControls
        // It would open another window, without the app lock and the protection from screenshots.
        fullscreenOptions={{ enable: false }}
        style={{ flex: 1 }}
      />
    </View>
  );
}
