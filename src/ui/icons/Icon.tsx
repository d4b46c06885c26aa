/*
 * Draws one of the app's icons as an SVG from path data in a JSON file. The group that holds the
 * name decides the drawing: a name in the filled group becomes a solid shape, any other a stroked
 * outline. The same lookup backs the type guard for arbitrary strings.
 */
import type { StyleProp, ViewStyle } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import icons from './icons.json';

type FilledName = keyof typeof icons.filled;
export type IconName = keyof typeof icons.line | FilledName;

export interface IconProps {
  name: IconName;
  /**
   * Scales the strokes as well: at the default 22, a stroke of 1.75 is drawn 22 / 24 × 1.75 ≈ 1.6
   * wide.
   */
  size?: number;
  color?: string;
  /** In units of the 24 × 24 grid on which the icons are drawn. */
  strokeWidth?: number;
  style?: StyleProp<ViewStyle>;
}

export function Icon({ name, size = 22, color = '#EDE7D9', strokeWidth = 1.75, style }: IconProps) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24" style={[UNSHRUNK, style]}>
      {isFilled(name) ? (
        <Path d={icons.filled[name]} fill={color} />
      ) : (
        <Path
          d={icons.line[name]}
          fill="none"
          stroke={color}
          strokeWidth={name === 'more' ? 3 : strokeWidth}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      )}
    </Svg>
  );
}

/** Otherwise a browser shrinks an icon that is beside a long text. */
const UNSHRUNK = { flexShrink: 0 };

export function isIconName(name: string): name is IconName {
  return isFilled(name) || Object.hasOwn(icons.line, name);
}

/**
 * A name that is in both groups counts as filled, because this check comes first.
 */
function isFilled(name: string): name is FilledName {
  return Object.hasOwn(icons.filled, name);
}
