import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { riseIn } from '@/ui/motion/entering';
import { lasting, MotionView, startingAfter } from '@/ui/motion/Motion';

interface PitchRowProps {
  /** Position in the list. The rows appear one after another. */
  index: number;
  mark: ReactNode;
  /** The row's title and text. */
  children: ReactNode;
}

/** A row below the headline of a wide window. */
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
