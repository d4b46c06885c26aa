/*
 * Fills its parent with a pattern made of its children. There is no viewBox, so the tile keeps its
 * size in layout units, and a larger parent shows more tiles instead of larger ones.
 */
import { type ReactNode, useId } from 'react';
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import Svg, { Defs, Pattern, Rect } from 'react-native-svg';

interface TextureProps {
  /** Side length of the square that is repeated. */
  tile: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Covers its parent with a repeated drawing. */
export function Texture({ tile, style, children }: TextureProps) {
  // Keeps the patterns of several textures on one web page apart.
  const id = useId();
  return (
    <Svg
      aria-hidden
      width="100%"
      height="100%"
      pointerEvents="none"
      style={[StyleSheet.absoluteFill, style]}
    >
      <Defs>
        <Pattern id={id} width={tile} height={tile} patternUnits="userSpaceOnUse">
          {children}
        </Pattern>
      </Defs>
      <Rect width="100%" height="100%" fill={`url(#${id})`} />
    </Svg>
  );
}
