import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { initialsOf, toneFor } from '@/theme/avatars';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from './icons/Icon';
import { OnlineDot } from './OnlineDot';

interface AvatarProps {
  /** Determines the initials and, without a `tone`, the colour. */
  name: string;
  size?: number;
  tone?: string;
  square?: boolean;
  online?: boolean;
  ring?: boolean;
  ringColor?: string;
  /** Colour behind the avatar. The online dot has a border in this colour. */
  cutout?: string;
  /** Shown instead of the initials. */
  icon?: IconName;
  style?: StyleProp<ViewStyle>;
}

/**
 * Hidden from screen readers, because the name is beside it or is the label of the button around
 * it.
 */
export function Avatar({
  name,
  size = 48,
  tone = toneFor(name),
  square = false,
  online = false,
  ring = false,
  ringColor,
  cutout,
  icon,
  style,
}: AvatarProps) {
  const { c, f } = useTheme();
  const radius = square ? size * 0.32 : size / 2;
  const ringStyle = {
    width: size + 6,
    height: size + 6,
    padding: 3 - RING_WIDTH,
    borderWidth: RING_WIDTH,
    borderRadius: radius + 3,
    borderColor: ringColor ?? c.accentLine,
  };
  const dot = dotOf(size, square);
  const dotInset = dot.inset + (ring ? 4.5 - RING_WIDTH : 0);

  return (
    <View aria-hidden style={[ring ? ringStyle : { width: size, height: size }, style]}>
      <View
        style={[
          styles.disc,
          { width: size, height: size, borderRadius: radius, backgroundColor: tone },
        ]}
      >
        {icon ? (
          <Icon name={icon} size={size * 0.42} color={c.avatarText} />
        ) : (
          <Text
            // The initials fill the disc, so they can't grow with the system's font size.
            allowFontScaling={false}
            style={{
              fontFamily: f.display,
              fontSize: size * 0.34,
              letterSpacing: f.script === 'latin' ? 0.3 : 0,
              color: c.avatarText,
            }}
          >
            {initialsOf(name)}
          </Text>
        )}
      </View>
      {online && (
        <OnlineDot
          size={dot.size}
          cutout={cutout}
          style={{ position: 'absolute', right: dotInset, bottom: dotInset }}
        />
      )}
    </View>
  );
}

const RING_WIDTH = 1.5;

/**
 * Returns the size and position of the online dot, on the edge of the disc or in the corner of the
 * square.
 */
function dotOf(avatarSize: number, square: boolean) {
  const size = Math.min(20, Math.max(10, Math.round(avatarSize * 0.25)));
  const edge = Math.round((avatarSize / 2) * 0.293 - size / 2 - 1);
  return { size, inset: square ? 0 : Math.max(0, edge) };
}

const styles = StyleSheet.create({
  disc: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
});
