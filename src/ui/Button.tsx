/*
 * Draws a button from two tables: `looksOf` gives the colours of a variant in the current theme,
 * and `SIZES` gives the measures. Both are looked up on each render, so the button follows a
 * change of theme. While loading, a spinner replaces the icons and the label, and presses are off.
 */
import { type StyleProp, StyleSheet, Text, type ViewStyle } from 'react-native';
import type { ThemePalette } from '@/theme/palettes';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from './icons/Icon';
import { Pressy } from './Pressy';
import { Spinner } from './Spinner';

type Variant = 'primary' | 'secondary' | 'ghost' | 'danger' | 'dangerSoft' | 'sage';

interface ButtonProps {
  label: string;
  /** Label for screen readers, if `label` alone is not clear. */
  spokenLabel?: string;
  onPress?: () => void;
  icon?: IconName;
  iconRight?: IconName;
  variant?: Variant;
  size?: keyof typeof SIZES;
  loading?: boolean;
  disabled?: boolean;
  /**
   * Applied last, so it overrides the variant and the size.
   */
  style?: StyleProp<ViewStyle>;
}

export function Button({
  label,
  spokenLabel = label,
  onPress,
  icon,
  iconRight,
  variant = 'primary',
  size = 'lg',
  loading = false,
  disabled = false,
  style,
}: ButtonProps) {
  const { c, type } = useTheme();
  const { fill, ink, border, hover } = looksOf(c)[variant];
  // What remains in `box` goes into the style as it is, so a new entry in `SIZES` that isn't a
  // style property must be taken out here.
  const { fontSize, iconSize, ...box } = SIZES[size];
  // Loading also blocks presses, so a second press can't start the action again.
  const isOff = disabled || loading;

  // The touch area reaches a height of at least 44: `sm` is 34 high and gets (44 - 34) / 2 = 5 on
  // each side, while `lg` would get -5, which is raised to 0.
  return (
    <Pressy
      onPress={onPress}
      disabled={isOff}
      aria-label={spokenLabel}
      aria-busy={loading}
      hitSlop={Math.max(0, (44 - box.minHeight) / 2)}
      hoverStyle={{ backgroundColor: hover }}
      style={[
        styles.button,
        box,
        { backgroundColor: fill, borderColor: border, borderWidth: border ? 1 : 0 },
        isOff && styles.off,
        style,
      ]}
    >
      {loading ? (
        <Spinner size="small" color={ink} />
      ) : (
        <>
          {icon && <Icon name={icon} size={iconSize} color={ink} />}
          <Text numberOfLines={2} style={[type.button, styles.label, { fontSize, color: ink }]}>
            {label}
          </Text>
          {iconRight && <Icon name={iconRight} size={19} color={ink} />}
        </>
      )}
    </Pressy>
  );
}

interface Look {
  /**
   * Without a fill, the background behind the button shows through.
   */
  fill?: string;
  ink: string;
  /**
   * Also decides the width: 1 with a colour, 0 without.
   */
  border?: string;
  hover: string;
}

/**
 * The soft variants repeat their fill as `hover`, so they don't change colour under the pointer.
 */
const looksOf = (c: ThemePalette): Record<Variant, Look> => ({
  primary: { fill: c.accent, ink: c.onAccent, hover: c.accentHover },
  secondary: { ink: c.text, border: c.line2, hover: c.raised },
  ghost: { fill: c.raised, ink: c.text, border: c.line, hover: c.field },
  danger: { fill: c.dangerFill, ink: c.onDanger, hover: c.danger },
  dangerSoft: { fill: c.dangerTint, ink: c.danger, hover: c.dangerTint },
  sage: { fill: c.successTint, ink: c.success, border: c.successLine, hover: c.successTint },
});

const SIZES = {
  lg: {
    minHeight: 54,
    borderRadius: 16,
    fontSize: 15.5,
    iconSize: 19,
    paddingHorizontal: 22,
    gap: 10,
  },
  md: {
    minHeight: 44,
    borderRadius: 13,
    fontSize: 14,
    iconSize: 19,
    paddingHorizontal: 22,
    gap: 10,
  },
  sm: {
    minHeight: 34,
    borderRadius: 10,
    fontSize: 13,
    iconSize: 15,
    paddingHorizontal: 12,
    gap: 6,
  },
};

const styles = StyleSheet.create({
  button: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center' },
  label: { flexShrink: 1, textAlign: 'center' },
  off: { opacity: 0.55 },
});
