import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { riseIn } from '@/ui/motion/entering';
import { lasting, MotionView, startingAfter } from '@/ui/motion/Motion';

interface PitchRowProps {
  /** Place in the list: one row enters after the other. */
  index: number;
  mark: ReactNode;
  /** Its title and its text. */
  children: ReactNode;
}

/** One row under the headline of a wide window. */
export function PitchRow({ index, mark, children }: PitchRowProps) {
  return (
    <MotionView style={[styles.row, riseIn, startingAfter(150 + 100 * index), lasting(600)]}>
      {mark}
      <View style={styles.texts}>{children}</View>
    </MotionView>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 14 },
  texts: { flex: 1, gap: 3 },
});
