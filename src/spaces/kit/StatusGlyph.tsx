/*
 * Draws a status as a coloured dot with a smaller shape on top. That shape has the colour `bg1`,
 * so it looks like a hole only on a surface of that colour.
 */
import { StyleSheet, View, type ViewStyle } from 'react-native';
import type { OwnStatus, PresenceStatus } from '../model/space';
import { useS, useStatusColors } from './tokens';

type Status = PresenceStatus | OwnStatus;

/**
 * Each status cuts another shape out of the dot, so that people can tell them apart without colour.
 */
export function StatusGlyph({ status, size = 12 }: { status: Status; size?: number }) {
  const S = useS();
  const colors = useStatusColors();
  // The colour table has no entry for 'invisible', so it borrows the one for 'offline'. The hole
  // keeps the two apart.
  const backgroundColor = colors[status === 'invisible' ? 'offline' : status];
  const hole = holeOf(status, size);

  return (
    <View style={[styles.dot, circle(size), { backgroundColor }]}>
      {hole && <View style={[hole, { backgroundColor: S.bg1 }]} />}
    </View>
  );
}

/**
 * Online and offline stay full dots. At size 12, 'dnd' gets a bar of 6.6 by 2.16, 'idle' a circle
 * of 7.2 at the top left, which leaves a crescent, and 'invisible' a centred circle of 5.4, which
 * leaves a ring.
 */
function holeOf(status: Status, size: number): ViewStyle | undefined {
  if (status === 'dnd')
    return { width: size * 0.55, height: Math.max(2, size * 0.18), borderRadius: 2 };
  if (status === 'idle') return { ...circle(size * 0.6), position: 'absolute', top: -1, left: -1 };
  if (status === 'invisible') return circle(size * 0.45);
}

const circle = (size: number) => ({ width: size, height: size, borderRadius: size / 2 });

const styles = StyleSheet.create({
  dot: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
});
