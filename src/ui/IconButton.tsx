/*
 * Draws a square button that contains only an icon. The variant selects a set of colours, and
 * anything that this set leaves out falls back to a default that can depend on `active`. An active
 * button swaps the usual colours: the text colour becomes its background. The result goes to
 * `Pressy`, which handles presses and hovering, with the caller's style applied last.
 */
import type { ComponentRef, Ref } from 'react';
import { type StyleProp, StyleSheet, type View, type ViewStyle } from 'react-native';
import type { ThemePalette } from '@/theme/palettes';
import { useTheme } from '@/theme/ThemeProvider';
import { chosenState } from './chosenState';
import { Icon, type IconName } from './icons/Icon';
import { Pressy } from './Pressy';

type Variant = 'plain' | 'filled' | 'brass' | 'glass' | 'outline';

interface IconButtonProps {
  icon: IconName;
  /** Label for screen readers, because the button has no text. */
  label: string;
  onPress?: () => void;
  /**
   * Side length of the button. Below 44, `hitSlop` makes up the difference for touches: a size of
   * 32 gets (44 - 32) / 2 = 6 on each side, so 44 again. From 44 on it is 0.
   */
  size?: number;
  /**
   * Follows `size` unless it is given: 44 × 0.46 = 20.24, rounded to 20.
   */
  iconSize?: number;
  variant?: Variant;
  /**
   * Colour of the icon. It wins over the variant and over `active`.
   */
  color?: string;
  active?: boolean;
  disabled?: boolean;
  style?: StyleProp<ViewStyle>;
  ref?: Ref<ComponentRef<typeof View>>;
}

export function IconButton({
  icon,
  label,
  onPress,
  size = 44,
  iconSize = Math.round(size * 0.46),
  variant = 'plain',
  color,
  active,
  disabled = false,
  style,
  ref,
}: IconButtonProps) {
  const { c } = useTheme();
  // These defaults apply only where the variant has no value of its own. So "plain" changes its
  // icon colour with `active`, while "brass" and "glass" keep their own `ink`.
  const { fill, ink = active ? c.bg : c.text, border, hover = c.raised } = looksOf(c)[variant];

  return (
    <Pressy
      ref={ref}
      onPress={onPress}
      disabled={disabled}
      aria-label={label}
      {...chosenState(active)}
      scaleTo={0.9}
      hitSlop={Math.max(0, (44 - size) / 2)}
      hoverStyle={!active && { backgroundColor: hover }}
      style={[
        styles.button,
        {
          width: size,
          height: size,
          borderRadius: size * 0.32,
          backgroundColor: active ? c.text : fill,
          borderColor: border,
          borderWidth: border ? 1 : 0,
        },
        disabled && styles.off,
        style,
      ]}
    >
      <Icon name={icon} size={iconSize} color={color ?? ink} />
    </Pressy>
  );
}

/**
 * Missing fields have a meaning: no `fill` leaves the background transparent, and no `border` also
 * sets the border's width to 0.
 */
interface Look {
  fill?: string;
  ink?: string;
  border?: string;
  hover?: string;
}

const looksOf = (c: ThemePalette): Record<Variant, Look> => ({
  plain: {},
  filled: { fill: c.raised, border: c.line },
  brass: { fill: c.accent, ink: c.onAccent, hover: c.accentHover },
  glass: { fill: 'rgba(237,231,217,0.1)', ink: c.onStage, hover: 'rgba(237,231,217,0.18)' },
  outline: { border: c.accentLine },
});

const styles = StyleSheet.create({
  button: { alignItems: 'center', justifyContent: 'center' },
  off: { opacity: 0.45 },
});
