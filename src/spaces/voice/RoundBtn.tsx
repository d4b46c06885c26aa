/*
 * Draws a round icon button whose look picks both its fill and its icon colour. Other props pass
 * through to Hoverable, so callers can add a role, a checked state or disabled.
 */
import { StyleSheet, View } from 'react-native';
import { shade } from '@/ui/art/tint';
import { Hoverable, type HoverableProps } from '../kit/Hoverable';
import { Ico, type IcoName } from '../kit/Ico';
import { useS } from '../kit/tokens';

interface RoundBtnProps extends Omit<HoverableProps, 'children'> {
  icon: IcoName;
  label: string;
  look?: 'plain' | 'on' | 'off' | 'leave';
}

/** Colour of icons for switched-off sound, on a dark background. */
export const OFF_INK = '#FF6B78';

/** A control at the bottom of a voice room or a stage. */
export function RoundBtn({ icon, label, look = 'plain', ...props }: RoundBtnProps) {
  const S = useS();
  // Built on each render because the colours of "on" come from the theme; the other looks are
  // fixed.
  const { fill, ink } = {
    plain: { fill: '#2B2D31', ink: '#FFFFFF' },
    on: { fill: S.accent, ink: S.onAccent },
    off: { fill: '#3A2328', ink: OFF_INK },
    leave: { fill: '#DA373C', ink: '#FFFFFF' },
  }[look];

  // The props are spread before hoverStyle and style, so the look decides these two, but after
  // aria-label, so a caller's own aria-label would win.
  return (
    <Hoverable
      aria-label={label}
      {...props}
      hoverStyle={{ backgroundColor: shade(fill, 0.1) }}
      style={[styles.button, look === 'leave' && styles.wide, { backgroundColor: fill }]}
    >
      <View style={icon === 'call' && styles.hungUp}>
        <Ico name={icon} size={22} color={ink} />
      </View>
    </Hoverable>
  );
}

/**
 * The wide style makes the leave button 72 instead of 52 across. The "call" handset is turned by
 * 135 degrees to look hung up.
 */
const styles = StyleSheet.create({
  button: {
    width: 52,
    height: 52,
    borderRadius: 26,
    borderWidth: 1,
    borderColor: 'rgba(255,255,255,0.1)',
    alignItems: 'center',
    justifyContent: 'center',
    outlineOffset: 2,
  },
  wide: { width: 72 },
  hungUp: { transform: [{ rotate: '135deg' }] },
});
