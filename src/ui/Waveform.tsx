import { StyleSheet, View } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { quadInOut } from './motion/curves';
import { animation, MotionView, startingAfter } from './motion/Motion';

interface WaveformProps {
  /** How much has been played, from 0 to 1. */
  progress?: number;
  playing?: boolean;
  /** Colour of the played bars, and of the others. */
  active?: string;
  rest?: string;
  /** Heights of the bars, up to 30. */
  bars?: readonly number[];
}

/** Shows a voice message as bars. */
export function Waveform({
  progress = 0.35,
  playing = false,
  active,
  rest = 'rgba(237,231,217,0.45)',
  bars = DEFAULT_BARS,
}: WaveformProps) {
  const { c } = useTheme();
  const played = Math.round(bars.length * (playing ? 1 : progress));
  return (
    <View style={styles.row}>
      {bars.map((height, i) => (
        <MotionView
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          key={i}
          style={[
            styles.bar,
            { height, backgroundColor: i < played ? (active ?? c.accent) : rest },
            playing && [dance, startingAfter((i % 7) * 90)],
          ]}
        />
      ))}
    </View>
  );
}

const DEFAULT_BARS = [
  8, 14, 22, 12, 26, 18, 10, 24, 28, 16, 9, 20, 26, 14, 8, 18, 24, 12, 20, 28, 16, 10, 22, 14, 8,
  18,
];

const dance = animation(
  {
    '0%': { transform: 'scaleY(1)' },
    '50%': { transform: 'scaleY(0.4)' },
    '100%': { transform: 'scaleY(1.1)' },
  },
  { duration: 840, curve: quadInOut, forever: true, alternate: true },
);

const styles = StyleSheet.create({
  row: { flex: 1, height: 30, flexDirection: 'row', alignItems: 'center', gap: 2 },
  bar: { width: 3, borderRadius: 2 },
});
