import { Path } from 'react-native-svg';
import { useTheme } from '@/theme/ThemeProvider';
import { Texture } from './Texture';

/** Thin diagonal lines that rise to the right. */
export function Hatch({ color, gap = 14 }: { color?: string; gap?: number }) {
  const { c } = useTheme();
  // The two short lines fill the corners, where the edge of the tile cuts off the long line.
  const line = `M0 ${gap}L${gap} 0M-1 1 1-1M${gap - 1} ${gap + 1}L${gap + 1} ${gap - 1}`;
  return (
    <Texture tile={gap}>
      <Path d={line} stroke={color ?? c.hatch} strokeWidth={1} />
    </Texture>
  );
}
