/*
 * Paints a linear gradient as an SVG rectangle behind its children. The colours come from the prop
 * or else from the active theme. If there are none, the children get a plain view, and without
 * children nothing is rendered.
 */
import { type ReactNode, useId } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';
import { useTheme } from './ThemeProvider';

const END = {
  horizontal: { x2: 1, y2: 0 },
  vertical: { x2: 0, y2: 1 },
  diagonal: { x2: 1, y2: 1 },
};

interface ThemeGradientProps {
  /** By default, the colours of the theme's gradient. Not every theme has one. */
  colors?: readonly string[];
  direction?: keyof typeof END;
  style?: StyleProp<ViewStyle>;
  radius?: number;
  /**
   * Applies to the colours only; the children stay opaque.
   */
  opacity?: number;
  children?: ReactNode;
}

export function ThemeGradient({
  colors,
  direction = 'horizontal',
  style,
  radius = 0,
  opacity = 1,
  children,
}: ThemeGradientProps) {
  const { c } = useTheme();
  // The rectangle finds its gradient by this id, so two gradients on one page must not share it.
  // Punctuation from `useId` is removed to keep the `url(#…)` reference valid.
  const id = `tg${useId().replace(/[^a-z\d]/gi, '')}`;
  const stops = colors ?? c.gradient ?? [];
  if (stops.length === 0) return children ? <View style={style}>{children}</View> : null;

  return (
    <View style={[style, { borderRadius: radius, overflow: 'hidden' }]}>
      <Svg
        aria-hidden
        style={StyleSheet.absoluteFill}
        width="100%"
        height="100%"
        preserveAspectRatio="none"
      >
        <Defs>
          <LinearGradient id={id} x1={0} y1={0} {...END[direction]}>
            {stops.map((color, i) => {
              // The maximum prevents 0 / 0 for a single colour, which gets offset 0.
              const offset = i / Math.max(1, stops.length - 1);
              return <Stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />;
            })}
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#${id})`} />
      </Svg>
      {children}
    </View>
  );
}
