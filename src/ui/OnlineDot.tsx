import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { quadOut } from './motion/curves';
import { animation, MotionView } from './motion/Motion';

interface OnlineDotProps {
  size?: number;
  /** Colour of the border that separates the dot from the avatar below it. */
  cutout?: string;
  style?: StyleProp<ViewStyle>;
}

export function OnlineDot({ size = 12, cutout, style }: OnlineDotProps) {
  const { c } = useTheme();
  const disc = { borderRadius: size / 2, backgroundColor: c.success };
  return (
    <View style={[{ width: size, height: size }, style]}>
      <MotionView style={[StyleSheet.absoluteFill, disc, styles.halo, pulse]} />
      <View
        style={[StyleSheet.absoluteFill, disc, { borderWidth: 2.5, borderColor: cutout ?? c.bg }]}
      />
    </View>
  );
}

const pulse = animation(
  {
    from: { opacity: 0.5, transform: 'scale(1)' },
    to: { opacity: 0, transform: 'scale(2.2)' },
  },
  { duration: 2200, curve: quadOut, forever: true },
);

const styles = StyleSheet.create({
  /** Only visible during its animation, so not at all if the device reduces motion. */
  halo: { opacity: 0 },
});
