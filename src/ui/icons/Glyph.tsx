import { type ComponentType, lazy, Suspense } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { untilFetched } from '@/platform/untilFetched';
import { glyphToIcon } from './glyphToIcon';
import { Icon, isIconName } from './Icon';

interface GlyphProps {
  /** A name of the icon font or of the own set. */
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

/** Always from the icon font. */
export function FontGlyph({ name, size = 20, color, style }: GlyphProps) {
  // A browser forgets a press that began on something that has gone when the button is let go.
  const room = { width: size, height: size, pointerEvents: 'none' } as const;
  return (
    <Suspense fallback={<View style={room} />}>
      <FontIcon name={name} size={size} color={color} style={style} />
    </Suspense>
  );
}

// The font weighs 400 KB and draws only what the own set lacks.
const FontIcon = lazy(async () => {
  const { default: Ionicons } = await untilFetched(() => import('@expo/vector-icons/Ionicons'));
  return { default: Ionicons as ComponentType<GlyphProps> };
});
