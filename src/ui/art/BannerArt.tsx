/*
 * Draws a decorative banner from a colour and a seed. The seed is hashed to a number, which picks
 * both the second colour of the gradient and one of the patterns. Ground, pattern and gloss are
 * then painted in this order, each over the last.
 */
import { type ReactNode, useId } from 'react';
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import Svg, { Circle, Defs, G, LinearGradient, Path, Rect, Stop } from 'react-native-svg';
import { Gloss } from './Gloss';
import { hueShift, shade } from './tint';

interface BannerArtProps {
  color: string;
  /** The same seed and colour always result in the same banner. */
  seed: string;
  style?: StyleProp<ViewStyle>;
}

export function BannerArt({ color, seed, style }: BannerArtProps) {
  // Gradients are found by id, and on the web ids count for the whole page. The prefix keeps
  // several banners from using each other's gradients.
  const id = useId();
  const hash = fnv1a(seed);
  // The shift is between 24 and 53. A hash of 95 gives 24 + 5 = 29.
  const second = hueShift(color, 24 + (hash % 30));

  return (
    <Svg
      aria-hidden
      width="100%"
      height="100%"
      viewBox="0 0 400 120"
      preserveAspectRatio="xMidYMid slice"
      pointerEvents="none"
      style={[StyleSheet.absoluteFill, style]}
    >
      <Defs>
        <LinearGradient id={`${id}-ground`} x1="0%" y1="0%" x2="100%" y2="100%">
          <Stop offset={0} stopColor={shade(color, 0.08)} />
          <Stop offset={1} stopColor={shade(second, -0.12)} />
        </LinearGradient>
        <Gloss id={`${id}-sheen`} from={0.3} />
      </Defs>
      <Rect width={400} height={120} fill={`url(#${id}-ground)`} />
      {PATTERNS[hash % PATTERNS.length]}
      <Rect width={400} height={56} fill={`url(#${id}-sheen)`} />
    </Svg>
  );
}

const waves = (
  <G>
    <Path
      d="M0 74C36.12 74 49.88 52 86 52C136.4 52 155.6 82 206 82C253.04 82 270.96 48 318 48C352.44 48 365.56 62 400 62V120H0Z"
      fill="#fff"
      fillOpacity={0.12}
    />
    <Path
      d="M0 104C24.36 104 33.64 108 58 108C105.88 108 124.12 88 172 88C221.56 88 240.44 106 290 106C336.2 106 353.8 80 400 80V120H0Z"
      fill="#000"
      fillOpacity={0.12}
    />
  </G>
);

const orbs = (
  <G>
    <Circle cx={366} cy={14} r={70} fill="#fff" fillOpacity={0.12} />
    <Circle cx={274} cy={88} r={34} fill="#fff" fillOpacity={0.1} />
    <Circle cx={26} cy={112} r={46} fill="#000" fillOpacity={0.1} />
  </G>
);

/**
 * Each stripe reaches from -20 to 160, beyond the height of 120, so that its round ends stay out
 * of sight after the rotation.
 */
const stripes = (
  <G opacity={0.16}>
    {[0, 50, 100, 150, 200, 250, 300, 350, 400].map((x) => (
      <Rect
        key={x}
        x={x - 40}
        y={-20}
        width={22}
        height={180}
        rx={11}
        fill="#fff"
        transform={`rotate(28 ${x} 60)`}
      />
    ))}
  </G>
);

/** Each dot is a very short line with round ends. */
const dots = (
  <G>
    <Path
      d={[0, 1, 2, 3, 4, 5]
        .map((row) => `M${(row % 2) * 13} ${row * 22 + 8}h.01${'m25.99 0h.01'.repeat(15)}`)
        .join('')}
      stroke="#fff"
      strokeWidth={4.8}
      strokeLinecap="round"
      strokeOpacity={0.22}
    />
    <Circle cx={330} cy={70} r={40} fill="#fff" fillOpacity={0.12} />
  </G>
);

/**
 * Order and length decide which pattern a seed gets. A hash of 95 gives 95 % 4 = 3, the dots, but
 * with a fifth pattern it would give 0, the waves.
 */
const PATTERNS: ReactNode[] = [waves, orbs, stripes, dots];

function fnv1a(text: string): number {
  let hash = 2166136261;
  // `Math.imul` keeps the exact low 32 bits, which a plain product of numbers this large would
  // lose.
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619);
  // Makes the hash unsigned. A negative one would give a negative index, and so no pattern.
  return hash >>> 0;
}
