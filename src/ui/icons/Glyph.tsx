import { type ComponentType, lazy, Suspense } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { untilFetched } from '@/platform/untilFetched';
import { glyphToIcon } from './glyphToIcon';
import { Icon, isIconName } from './Icon';

interface GlyphProps {
  /** A name from the icon font or from our own icons. */
  name: string;
  size?: number;
  color?: string;
  strokeWidth?: number;
  style?: StyleProp<ViewStyle>;
}

export function Glyph({ name, size = 20, ...look }: GlyphProps) {
  const icon = glyphToIcon(name) ?? name;
  if (isIconName(icon)) return <Icon name={icon} size={size} {...look} />;
  return <FontGlyph name={name} size={size} {...look} />;
}

/** Always uses the icon font, even if we have an icon of our own. */
export function FontGlyph({ name, size = 20, color, style }: GlyphProps) {
  // Presses go to the parent. A browser drops a click if the element under it is replaced before
  // the release.
  const room = { width: size, height: size, pointerEvents: 'none' } as const;
  return (
    <Suspense fallback={<View style={room} />}>
      <FontIcon name={name} size={size} color={color} style={style} />
    </Suspense>
  );
}

// Loaded when first needed, because the font has 400 KB and only draws icons that our own set
// lacks.
const FontIcon = lazy(async () => {
  const { default: Ionicons } = await untilFetched(() => import('@expo/vector-icons/Ionicons'));
  return { default: Ionicons as ComponentType<GlyphProps> };
});
