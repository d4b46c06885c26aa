/*
 * Draws a switch as a track with a knob, both styled from `value` alone. A press only reports the
 * opposite value. The knob moves once the caller passes that value back, and the transitions in
 * the styles then animate the change.
 */
import { StyleSheet } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { spring } from './motion/curves';
import { MotionPressable, MotionView, transition } from './motion/Motion';

interface ToggleProps {
  value: boolean;
  onValueChange?: (value: boolean) => void;
  label?: string;
  disabled?: boolean;
}

/** A switch that always shows `value`. The caller has to change it in `onValueChange`. */
export function Toggle({ value, onValueChange, label, disabled = false }: ToggleProps) {
  const { c } = useTheme();
  const track = value
    ? { backgroundColor: c.mine, borderColor: c.successLine }
    : { backgroundColor: c.field, borderColor: c.line2 };
  // The knob moves by the free space in the track: 52 wide, less 2 for the borders, 6 for the
  // padding and 24 for the knob, is 20. Change these sizes together.
  const knob = value
    ? { backgroundColor: c.onMine, transform: [{ translateX: 20 }] }
    : { backgroundColor: c.faint, transform: [{ translateX: 0 }] };

  return (
    <MotionPressable
      role="switch"
      aria-checked={value}
      aria-label={label}
      disabled={disabled}
      onPress={() => onValueChange?.(!value)}
      hitSlop={8}
      style={[styles.track, track, { outlineColor: c.accentText }, disabled && styles.off]}
    >
      <MotionView style={[styles.knob, knob]} />
    </MotionPressable>
  );
}

/**
 * Track and knob share this spring, so that colours and movement keep in step. Clamping stops the
 * knob at its end instead of letting it swing past.
 */
const flip = spring({ damping: 24, stiffness: 260, overshootClamping: true });

const styles = StyleSheet.create({
  track: {
    width: 52,
    height: 32,
    borderRadius: 16,
    borderWidth: 1,
    paddingHorizontal: 3,
    justifyContent: 'center',
    outlineOffset: 2,
    ...transition(['backgroundColor', 'borderColor'], flip),
  },
  knob: {
    width: 24,
    height: 24,
    borderRadius: 12,
    ...transition(['backgroundColor', 'transform'], flip),
  },
  off: { opacity: 0.5 },
});
