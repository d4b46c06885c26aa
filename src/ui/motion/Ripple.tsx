import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { quadOut } from './curves';
import { animation, lasting, MotionView, startingAfter } from './Motion';

interface RippleProps {
  size: number;
  color?: string;
  count?: number;
  /** How long one ring spreads, in milliseconds. */
  duration?: number;
  children?: ReactNode;
}

/** Rings that spread behind the children in the middle. */
export function Ripple({
  size,
  color = 'rgba(214,166,87,0.55)',
  count = 3,
  duration = 2600,
  children,
}: RippleProps) {
  const starts = Array.from({ length: count }, (_, i) => (i * duration) / count);
  const ring = { width: size, height: size, borderRadius: size / 2, borderColor: color };
  return (
    <View style={[styles.box, { width: size, height: size }]}>
      {starts.map((start) => (
        <MotionView
          key={start}
          style={[styles.ring, ring, spread, lasting(duration), startingAfter(start)]}
        />
      ))}
      {children}
    </View>
  );
}

const spread = animation(
  {
    from: { opacity: 0.6, transform: 'scale(1)' },
    to: { opacity: 0, transform: 'scale(1.9)' },
  },
  { duration: 2600, curve: quadOut, forever: true },
);

const styles = StyleSheet.create({
  box: { alignItems: 'center', justifyContent: 'center' },
  /** Only visible during its animation, so not at all if the device reduces motion. */
  ring: { position: 'absolute', borderWidth: 2, opacity: 0, pointerEvents: 'none' },
});
