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
 * Plays a whole video with the system's controls. It starts automatically, pauses for incoming
 * calls and the app lock, and is muted during a call.
 */
export function VideoPlayer({ uri, style, onTap }: VideoPlayerProps) {
  const player = useVideoPlayer(uri);
  useSilenceInCall(player);
  useEffect(() => {
    player.play();
    return whenInterrupted(() => player.pause());
  }, [player]);
  const touchedAt = useRef(0);
  // The handlers only observe touches. The system's controls still receive them.
  return (
    <View
      style={style}
      onTouchStart={({ nativeEvent }) => {
        touchedAt.current = nativeEvent.timestamp;
      }}
      onTouchEnd={({ nativeEvent }) => {
        if (nativeEvent.timestamp - touchedAt.current < TAP_MS) onTap?.();
        // The video view reports each touch twice, so ignore the second one.
        touchedAt.current = -Infinity;
      }}
    >
      <VideoView
        player={player}
        contentFit="contain"
        nativeControls
        // Full screen would open another window, without the app lock and the screenshot
        // protection.
        fullscreenOptions={{ enable: false }}
        style={{ flex: 1 }}
      />
    </View>
  );
}
