/*
 * Draws rows of a disc and two bars that fade in and out together, because the animation is on the
 * view around them. That view is also the one progress bar that screen readers meet.
 */
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { quadInOut } from './motion/curves';
import { animation, MotionView } from './motion/Motion';

interface SkeletonRowsProps {
  count?: number;
  /** Diameter of the discs. */
  avatar?: number;
}

/** Placeholder for a list that is being loaded. */
export function SkeletonRows({ count = 6, avatar = 48 }: SkeletonRowsProps) {
  const t = useT();
  const styles = useStyles();
  // The row number sets the widths of the bars, so they look uneven but stay the same on each
  // render. The name bar is 48 + 17 = 65% wide in row 1, and 48 + 34 % 30 = 52% in row 2.
  const rows = Array.from({ length: count }, (_, i) => i);
  return (
    <MotionView role="progressbar" aria-label={t('common.loading')} style={[styles.rows, breathe]}>
      {rows.map((row) => (
        <View key={row} style={styles.row}>
          <View
            style={[styles.disc, { width: avatar, height: avatar, borderRadius: avatar / 2 }]}
          />
          <View style={styles.bars}>
            <View style={[styles.name, { width: `${48 + ((17 * row) % 30)}%` }]} />
            <View style={[styles.message, { width: `${70 + ((11 * row) % 22)}%` }]} />
          </View>
        </View>
      ))}
    </MotionView>
  );
}

const breathe = animation(
  { from: { opacity: 0.45 }, to: { opacity: 0.85 } },
  { duration: 900, curve: quadInOut, forever: true, alternate: true },
);

/**
 * `rows` has the opacity of the first keyframe, 0.45, so that the animation starts without a jump.
 */
const useStyles = makeStyles((c) => ({
  rows: { paddingHorizontal: 20, paddingTop: 8, gap: 18, opacity: 0.45 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  disc: { backgroundColor: c.raised },
  bars: { flex: 1, gap: 8 },
  name: { height: 12, borderRadius: 6, backgroundColor: c.raised },
  message: { height: 10, borderRadius: 5, backgroundColor: c.tint2 },
}));
