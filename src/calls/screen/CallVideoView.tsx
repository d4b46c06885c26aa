import { StyleSheet, View } from 'react-native';
import { StreamView } from '@/platform/calls/StreamView';
import type { Picture } from '../callStore';

interface CallVideoViewProps {
  picture: Picture;
  mirror?: boolean;
  /** A shared screen is shown whole. Other videos are cropped to fill the view. */
  isScreen?: boolean;
  zOrder?: number;
}

/** Fills its parent. */
export function CallVideoView({
  picture,
  mirror = false,
  isScreen,
  zOrder = 0,
}: CallVideoViewProps) {
  return (
    <View style={[StyleSheet.absoluteFill, styles.box]}>
      <StreamView
        key={picture.key}
        stream={picture.stream}
        objectFit={isScreen ? 'contain' : 'cover'}
        mirror={mirror}
        zOrder={zOrder}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  box: { overflow: 'hidden', pointerEvents: 'none', backgroundColor: '#000000' },
});
