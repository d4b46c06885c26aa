/*
 * Turns the value into a whole percentage, which sets both the width of the bar and what screen
 * readers are told.
 */
import { View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { quadInOut } from '../motion/curves';
import { animation, MotionView, transition } from '../motion/Motion';

/** `value` is from 0 to 1. While it is unknown, a short part of the bar pulses. */
export function ProgressBar({ value = null, label }: { value?: number | null; label?: string }) {
  const styles = useStyles();
  // Values outside the range are clamped, so 1.3 gives 100. Null stays null, because 0 is a known
  // value and must not pulse.
  const percent = value === null ? null : Math.round(Math.min(1, Math.max(0, value)) * 100);
  const told = percent !== null && {
    'aria-valuemin': 0,
    'aria-valuemax': 100,
    'aria-valuenow': percent,
  };
  // Without a value, no numbers are announced and the bar is 12% wide. At 0 it still shows 4%,
  // though 0 is announced.
  return (
    <View accessible role="progressbar" aria-label={label} {...told} style={styles.track}>
      <MotionView
        style={[styles.fill, grow, { width: `${Math.max(4, percent ?? 12)}%` }, !told && pulse]}
      />
    </View>
  );
}

const grow = transition(['width'], { duration: 260, curve: quadInOut });
const pulse = animation(
  { from: { opacity: 0.4 }, to: { opacity: 1 } },
  { duration: 700, curve: quadInOut, forever: true, alternate: true },
);

const useStyles = makeStyles((c) => ({
  track: {
    width: '100%',
    height: 8,
    borderRadius: 4,
    overflow: 'hidden',
    backgroundColor: c.field,
  },
  fill: { height: 8, borderRadius: 4, backgroundColor: c.accent },
}));
