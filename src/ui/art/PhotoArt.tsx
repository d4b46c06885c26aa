/*
 * Paints a landscape in flat layers from back to front, with the colours of one entry of SCENES. A
 * caller can pick the entry by number, or let sceneFor derive a number from a text, so that the
 * same text keeps its picture.
 */
import type { StyleProp, ViewStyle } from 'react-native';
import Svg, { Circle, Path, Rect } from 'react-native-svg';

interface PhotoScene {
  bg: string;
  sky: string;
  sun: string;
  /** Horizontal position of the sun, from 0 to 320. */
  cx: number;
  /** Colours of the far and the near hills. */
  hill: string;
  front: string;
}

/**
 * The position in this list is what sceneFor returns, so reordering or adding entries changes the
 * picture that a text gets.
 */
export const SCENES: readonly PhotoScene[] = [
  { bg: '#2B3B44', sky: '#3C4C52', sun: '#E7BD72', cx: 228, hill: '#1F4E40', front: '#132B24' },
  { bg: '#3A3542', sky: '#463F4E', sun: '#D6A657', cx: 90, hill: '#5C4A6B', front: '#2E2536' },
  { bg: '#43302A', sky: '#55392F', sun: '#E7BD72', cx: 160, hill: '#7D4B3B', front: '#3A231C' },
  { bg: '#24303A', sky: '#2E3D49', sun: '#86C09F', cx: 260, hill: '#3F5A73', front: '#1A2631' },
  { bg: '#2E2E22', sky: '#3A3A2B', sun: '#D6A657', cx: 70, hill: '#5E6B3A', front: '#25291A' },
  { bg: '#1F2A24', sky: '#27352E', sun: '#EDE7D9', cx: 200, hill: '#2A6352', front: '#143027' },
];

/** Returns an index into `SCENES`, which is always the same for the same text. */
export function sceneFor(text: string): number {
  // The arithmetic wraps at 32 bits and can turn negative, hence the absolute value at the end.
  // "ab" gives 97, then 97 * 33 + 98 = 3299, and 3299 % 6 = 5. An empty text gives 0.
  let hash = 0;
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 33) + text.charCodeAt(i)) | 0;
  return Math.abs(hash) % SCENES.length;
}

interface PhotoArtProps {
  /** Index into `SCENES`; higher numbers start over. */
  scene?: number;
  width: number;
  height: number;
  city?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** A drawn landscape, shown in place of a photo. */
export function PhotoArt({ scene = 0, width, height, city = true, style }: PhotoArtProps) {
  // Scene 7 becomes 1. The index has to be a whole number from 0 up, because the remainder of a
  // negative one stays negative and finds no entry.
  const { bg, sky, sun, cx, hill, front } = SCENES[scene % SCENES.length] as PhotoScene;
  // The hills come after the sun and hide its lower part.
  return (
    <Svg
      aria-hidden
      width={width}
      height={height}
      viewBox="0 0 320 210"
      preserveAspectRatio="xMidYMid slice"
      style={style}
    >
      <Rect width={320} height={210} fill={bg} />
      <Rect width={320} height={70} fill={sky} />
      <Circle cx={cx} cy={96} r={44} fill={sun} fillOpacity={0.14} />
      <Circle cx={cx} cy={96} r={30} fill={sun} />
      <Path
        d="M0 140L22 119L33 129L58 105L67 115L75 110L108 148L127 133L138 140L172 95L183 109L191 104L208 127L215 122L237 146L259 124L268 132L287 113L305 131L320 121V210H0Z"
        fill={hill}
      />
      <Path
        d="M0 158C26.88 158 37.12 172 64 172C100.12 172 113.88 152 150 152C186.96 152 201.04 176 238 176C272.44 176 285.56 160 320 160V210H0Z"
        fill={front}
      />
      {city && (
        <Path
          d="M22 148h14v62h-14zM40 162h22v48h-22zM262 154h18v56h-18zM284 164h12v46h-12z"
          fill="#0C0E0D"
        />
      )}
    </Svg>
  );
}
