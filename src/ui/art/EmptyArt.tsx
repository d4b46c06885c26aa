import { useId } from 'react';
import Svg, { Circle, Defs, LinearGradient, Path, RadialGradient, Stop } from 'react-native-svg';
import { useTheme } from '@/theme/ThemeProvider';
import pictures from './emptyArt.json';
import { Gloss } from './Gloss';
import { hueShift, shade } from './tint';

export type EmptyArtKind = keyof typeof pictures;

/** A shape of `emptyArt.json`: `fill` and `stroke` name one of the colours below. */
interface Shape {
  d: string;
  fill?: string;
  stroke?: string;
  strokeWidth?: number;
  strokeLinecap?: 'butt';
  opacity?: number;
  transform?: string;
}

/**
 * The illustration of an empty list, in the colours of the theme. New illustrations must follow the
 * same rules: light comes from the upper left, the gloss is 2.6 units inside the outline, touching
 * parts have a gap of 2.5 units, lines are 4 units wide, and the silhouette alone shows what it is.
 */
export function EmptyArt({ kind, size = 120 }: { kind: EmptyArtKind; size?: number }) {
  const id = useId();
  const { accent, text, muted, faint } = useTheme().c;
  const second = hueShift(accent, 36);
  const colours: Record<string, string> = {
    accent,
    text,
    muted,
    faint,
    white: '#fff',
    object: `url(#${id}-object)`,
    gloss: `url(#${id}-gloss)`,
    'accent-0.25': shade(accent, -0.25),
    'second-0.1': shade(second, -0.1),
    'second-0.2': shade(second, -0.2),
    'second+0.2': shade(second, 0.2),
  };
  const shapes: Shape[] = Object.hasOwn(pictures, kind) ? (pictures[kind] as Shape[]) : [];

  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 120 120">
      <Defs>
        <RadialGradient id={`${id}-disc`} cx="50%" cy="40%" r="60%">
          <Stop offset={0} stopColor={accent} stopOpacity={0.35} />
          <Stop offset={1} stopColor={accent} stopOpacity={0.06} />
        </RadialGradient>
        <LinearGradient id={`${id}-object`} x1="0%" y1="0%" x2="100%" y2="100%">
          <Stop offset={0} stopColor={shade(accent, 0.25)} />
          <Stop offset={1} stopColor={shade(second, -0.1)} />
        </LinearGradient>
        <Gloss id={`${id}-gloss`} from={0.45} />
      </Defs>
      <Circle cx={60} cy={60} r={56} fill={`url(#${id}-disc)`} />
      <Circle cx={19} cy={17} r={2} fill={faint} />
      <Circle cx={111} cy={33} r={2.4} fill={faint} />
      <Circle cx={100} cy={105} r={1.8} fill={faint} />
      {shapes.map(({ fill, stroke, ...shape }) => (
        <Path
          key={shape.d}
          strokeLinecap="round"
          {...shape}
          fill={fill ? colours[fill] : 'none'}
          stroke={stroke && colours[stroke]}
        />
      ))}
    </Svg>
  );
}
