import { View } from 'react-native';
import type * as phone from './VideoPlayer';

export const VideoPlayer: typeof phone.VideoPlayer = ({ uri, style, onTap }) => (
  <View style={style}>
    {/* biome-ignore lint/a11y/useMediaCaption: people send their videos without */}
    <video
      src={uri}
      controls
      onPointerUp={onTap}
      autoPlay
      playsInline
      style={{ width: '100%', height: '100%' }}
    />
  </View>
);
