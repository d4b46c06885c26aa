/*
 * Shows a count in a small pill, and nothing at all when there is nothing to count.
 */
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { spacesStyles } from './tokens';

export function Badge({ count, style }: { count?: number; style?: StyleProp<ViewStyle> }) {
  const styles = useStyles();
  // Covers undefined as well as zero. It comes after the hook, which has to run on each render.
  if (!count) return null;
  return (
    <View style={[styles.badge, style]}>
      <Text style={styles.count}>{count > 99 ? '99+' : count}</Text>
    </View>
  );
}

/**
 * The minimum width keeps a single digit from making a narrow pill, while "99+", shown from 100
 * on, can widen it.
 */
const useStyles = spacesStyles((S) => ({
  badge: {
    // Otherwise a tap is lost if the badge disappears while the finger is down.
    pointerEvents: 'none',
    minWidth: 19,
    minHeight: 19,
    paddingHorizontal: 5,
    borderRadius: 10,
    backgroundColor: S.dangerFill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  count: { color: S.onDanger, fontSize: 10, fontWeight: '700' },
}));
