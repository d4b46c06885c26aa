import { Text } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pop } from './motion/Pop';

/** Shows the number of unread items. */
export function Badge({ count }: { count: number }) {
  const styles = useStyles();
  return (
    <Pop style={styles.badge}>
      <Text style={styles.count}>{count > 99 ? '99+' : count}</Text>
    </Pop>
  );
}

const useStyles = makeStyles((c, _type, f) => ({
  badge: {
    // Otherwise a press on the badge would be lost if the badge disappears before the release.
    pointerEvents: 'none',
    minWidth: 22,
    minHeight: 22,
    paddingHorizontal: 7,
    borderRadius: 11,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: c.accent,
  },
  count: { fontFamily: f.bold, fontSize: 12, color: c.onAccent },
}));
