import type { StyleProp, ViewStyle } from 'react-native';
import { Path } from 'react-native-svg';
import { Colors } from '@/theme/legacyColors';
import { useTheme } from '@/theme/ThemeProvider';
import { SPECKLES, TILE } from './speckles';
import { Texture } from './Texture';

interface GrainProps {
  opacity?: number;
  /** "light" for surfaces that are dark in every theme. */
  tone?: 'auto' | 'light';
  style?: StyleProp<ViewStyle>;
}

/** Covers a surface with fine speckles. */
export function Grain({ opacity, tone = 'auto', style }: GrainProps) {
  const { c } = useTheme();
  const isLight = tone === 'light';
  const colour = isLight ? Colors.cream : c.grain;
  return (
    <Texture tile={TILE} style={[{ opacity: opacity ?? (isLight ? 0.07 : c.grainOpacity) }, style]}>
      {STRENGTHS.map(({ strength, d }) => (
        <Path key={strength} d={d} fill={colour} fillOpacity={strength} />
      ))}
    </Texture>
  );
}

/**
 * Speckles of similar opacity form one shape, because 150 shapes on every screen slow a phone down.
 */
const STRENGTHS = [4, 5, 6, 7, 8, 9, 10].map((tenths) => ({
  strength: tenths / 10,
  d: SPECKLES.filter(({ opacity }) => Math.round(opacity * 10) === tenths)
    .map(
      ({ x, y, radius: r }) =>
        `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`,
    )
    .join(''),
}));
