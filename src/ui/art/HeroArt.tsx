/*
 * Draws the whole scene as one SVG on a fixed canvas of 1200 by 360 units and derives its colours
 * from the theme's accent, apart from plain white and black. The accent is turned into a warm and
 * a cool neighbour, shade lightens or darkens these, and the gradients in Defs hand them to the
 * shapes by id. Later shapes cover earlier ones, so the order of the elements is what gives the
 * picture its depth. It is decoration only: hidden from screen readers, and presses pass through
 * it.
 */
import { useId } from 'react';
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import Svg, {
  Circle,
  Defs,
  Ellipse,
  G,
  LinearGradient,
  Path,
  RadialGradient,
  Rect,
  Stop,
} from 'react-native-svg';
import { useTheme } from '@/theme/ThemeProvider';
import { Gloss } from './Gloss';
import { hueShift, shade } from './tint';

/**
 * A background with a planet and two speech bubbles. Its left side has few details, to leave room
 * for a title.
 */
export function HeroArt({ style }: { style?: StyleProp<ViewStyle> }) {
  // Prefixes the gradient ids. On the web, url(#...) searches the whole page, so two of these
  // pictures with equal ids would both take their fills from the first one.
  const id = useId();
  const { accent } = useTheme().c;
  // The two shifts go opposite ways round the colour circle, so the ground runs from cool through
  // the accent to warm. For a pure red accent, cool is #ff00b3. A grey accent has no hue to shift:
  // both colours then equal the accent, and only the different amounts of shade still tell the
  // shapes apart.
  const warm = hueShift(accent, 38);
  const cool = hueShift(accent, -42);

  // The ring needs two shapes: the full, faint ellipse comes before the planet, which hides its
  // far side, and the brighter arc comes after it, so that it passes in front. The tilted tiles
  // are drawn around 0,0 and then moved, so that each turns about its own centre. The gloss
  // gradient is measured against the shape it fills, which lets it serve both tiles and the strip
  // along the top; there it starts at 0.32 * 0.6, about 0.19. With "slice", a box of 800 by 360
  // shows only x from 200 to 1000.
  return (
    <Svg
      aria-hidden
      width="100%"
      height="100%"
      viewBox="0 0 1200 360"
      preserveAspectRatio="xMidYMid slice"
      pointerEvents="none"
      style={[StyleSheet.absoluteFill, style]}
    >
      <Defs>
        <LinearGradient id={`${id}-ground`} x1="0%" y1="0%" x2="100%" y2="100%">
          <Stop offset={0} stopColor={shade(cool, -0.15)} />
          <Stop offset={0.55} stopColor={accent} />
          <Stop offset={1} stopColor={warm} />
        </LinearGradient>
        <RadialGradient id={`${id}-glow`} cx="50%" cy="50%" r="50%">
          <Stop offset={0} stopColor="#fff" stopOpacity={0.55} />
          <Stop offset={1} stopColor="#fff" stopOpacity={0} />
        </RadialGradient>
        <RadialGradient id={`${id}-planet`} cx="35%" cy="30%" r="75%">
          <Stop offset={0} stopColor={shade(warm, 0.55)} />
          <Stop offset={0.6} stopColor={warm} />
          <Stop offset={1} stopColor={shade(warm, -0.45)} />
        </RadialGradient>
        <RadialGradient id={`${id}-moon`} cx="35%" cy="30%" r="80%">
          <Stop offset={0} stopColor="#fff" />
          <Stop offset={1} stopColor={shade(cool, 0.35)} />
        </RadialGradient>
        <Gloss id={`${id}-gloss`} from={0.32} />
        <Gloss id={`${id}-bubble`} from={0.95} to={0.75} />
      </Defs>
      <Rect width={1200} height={360} fill={`url(#${id}-ground)`} />
      <Circle cx={1090} cy={30} r={220} fill={`url(#${id}-glow)`} opacity={0.45} />
      <Circle cx={110} cy={340} r={200} fill={`url(#${id}-glow)`} opacity={0.25} />
      <Path
        d="M0 262C71.4 262 98.6 292 170 292C275 292 315 236 420 236C533.4 236 576.6 300 690 300C803.4 300 846.6 252 960 252C1060.8 252 1099.2 282 1200 282V360H0Z"
        fill={shade(cool, -0.35)}
        fillOpacity={0.35}
      />
      <Path
        d="M0 318C105 318 145 282 250 282C371.8 282 418.2 326 540 326C661.8 326 708.2 290 830 290C926.6 290 963.4 322 1060 322C1118.8 322 1141.2 304 1200 304V360H0Z"
        fill={shade(cool, -0.5)}
        fillOpacity={0.35}
      />
      <G fill="#fff" fillOpacity={0.8}>
        {STARS.map(([cx, cy, r]) => (
          <Circle key={cx} cx={cx} cy={cy} r={r} />
        ))}
      </G>
      <Path
        d="M474 58C474 68.1 477.9 72 488 72C477.9 72 474 75.9 474 86C474 75.9 470.1 72 460 72C470.1 72 474 68.1 474 58Z"
        fill="#fff"
        fillOpacity={0.9}
      />
      <Path
        d="M1140 176C1140 183.2 1142.8 186 1150 186C1142.8 186 1140 188.8 1140 196C1140 188.8 1137.2 186 1130 186C1137.2 186 1140 183.2 1140 176Z"
        fill="#fff"
        fillOpacity={0.85}
      />
      <Ellipse
        cx={946}
        cy={150}
        rx={150}
        ry={40}
        fill="none"
        stroke="#fff"
        strokeOpacity={0.28}
        strokeWidth={10}
        transform="rotate(-14 946 150)"
      />
      <Circle cx={946} cy={150} r={86} fill={`url(#${id}-planet)`} />
      <Path
        d="M860.7 160.8C915.1 157.1 976.7 141.7 1026.4 119.5C1029 126.3 1030.7 133.5 1031.5 141C981.9 163.1 920.5 178.4 866.2 182.2C863.5 175.4 861.6 168.3 860.7 160.8Z"
        fill="#fff"
        fillOpacity={0.18}
      />
      <Path
        d="M892.7 217.5C936.6 212.6 983.7 200.9 1024.8 184.5C1021.7 191.5 1017.8 198 1013.1 203.8C980.9 215.4 945.8 224.1 912 229C905 226 898.5 222.1 892.7 217.5Z"
        fill="#000"
        fillOpacity={0.1}
      />
      <Ellipse
        cx={910}
        cy={102}
        rx={24}
        ry={13}
        fill="#fff"
        fillOpacity={0.28}
        transform="rotate(-36 910 102)"
      />
      <Path
        d="M1080 150A150 40 -8 0 1 881.6 194.8A150 40 -8 0 1 812 150"
        fill="none"
        stroke="#fff"
        strokeOpacity={0.55}
        strokeWidth={9}
        strokeLinecap="round"
        transform="rotate(-6 946 150)"
      />
      <Circle cx={808} cy={80} r={26} fill={`url(#${id}-moon)`} />
      <Circle cx={817} cy={87} r={6} fill={shade(cool, 0.1)} fillOpacity={0.35} />
      <G transform="translate(628 80) rotate(-14)">
        <Rect x={-30} y={-30} width={60} height={60} rx={16} fill={shade(warm, 0.15)} />
        <Path
          d="M-30 -14C-30 -22.8 -22.8 -30 -14 -30H14C22.8 -30 30 -22.8 30 -14V0H-30Z"
          fill={`url(#${id}-gloss)`}
        />
      </G>
      <G transform="translate(1128 290) rotate(18)">
        <Rect x={-18} y={-18} width={36} height={36} rx={10} fill={shade(cool, 0.25)} />
        <Path
          d="M-18 -8C-18 -13.5 -13.5 -18 -8 -18H8C13.5 -18 18 -13.5 18 -8V0H-18Z"
          fill={`url(#${id}-gloss)`}
        />
      </G>
      <Path
        d="M540 242.2C540 235.7 542.6 229.8 546.7 225.7C550.8 221.6 556.5 219 563 219H650.8C657.3 219 663.2 221.6 667.3 225.7C671.4 229.8 674 235.5 674 242V246C667.2 246.3 660.5 249.2 656.3 253.3C652.1 257.5 649.3 264.5 649 271.2V279C649 279.7 649.1 280.3 649.2 281H573.5C572.5 281 571.5 281.2 570.7 281.7L546.1 294.8C544.3 295.4 542.9 295.3 541.9 294.8C541 294.2 540.3 292.9 540 291Z"
        fill={`url(#${id}-bubble)`}
      />
      <Path
        d="M567 240H643"
        stroke={accent}
        strokeOpacity={0.75}
        strokeWidth={8}
        strokeLinecap="round"
      />
      <Path
        d="M567 259H617"
        stroke={accent}
        strokeOpacity={0.4}
        strokeWidth={8}
        strokeLinecap="round"
      />
      <Path
        d="M654 271.2C654 265.5 656.3 260.4 659.9 256.9C663.4 253.3 668.3 251 674 251H727.8C733.5 251 738.6 253.3 742.1 256.9C745.7 260.4 748 265.3 748 271V307.1C747.7 309 747 310.2 746.1 310.8C745.1 311.3 743.7 311.3 741.8 310.7L721.3 299.7C720.5 299.2 719.5 299 718.5 299H674.2C668.5 299 663.4 296.7 659.9 293.1C656.3 289.6 654 284.7 654 279Z"
        fill={shade(warm, 0.12)}
      />
      <Circle cx={681} cy={275} r={5.5} fill="#fff" />
      <Circle cx={701} cy={275} r={5.5} fill="#fff" fillOpacity={0.8} />
      <Circle cx={721} cy={275} r={5.5} fill="#fff" fillOpacity={0.6} />
      <Rect width={1200} height={150} fill={`url(#${id}-gloss)`} opacity={0.6} />
    </Svg>
  );
}

/**
 * Centre and radius of each star, in units of the canvas. The horizontal position is also the
 * React key, so no two stars may share it. The stars are painted after the hills but before the
 * planet, which would cover a star placed behind it.
 */
const STARS = [
  [64, 84, 1.8],
  [182, 58, 1.4],
  [306, 76, 2.2],
  [556, 98, 1.6],
  [424, 104, 1.8],
  [700, 132, 1.4],
  [704, 62, 2],
  [1052, 62, 1.6],
  [1088, 234, 1.8],
  [1154, 92, 2.2],
] as const;
