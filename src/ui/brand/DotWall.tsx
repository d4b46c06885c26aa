/*
 * Repeats one dot in the middle of each tile, so that neighbours are one gap apart and the edges
 * of the tile do not cut it.
 */
import type { StyleProp, ViewStyle } from 'react-native';
import { Circle } from 'react-native-svg';
import { useTheme } from '@/theme/ThemeProvider';
import { Texture } from './Texture';

/** The dotted wallpaper behind conversations. */
export function DotWall({ gap = 22, style }: { gap?: number; style?: StyleProp<ViewStyle> }) {
  const { c } = useTheme();
  return (
    <Texture tile={gap} style={[{ backgroundColor: c.wall }, style]}>
      <Circle cx={gap / 2} cy={gap / 2} r={1} fill={c.wallDot} />
    </Texture>
  );
}
