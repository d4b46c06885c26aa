import { Text } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pop } from './motion/Pop';

/** How many are unread. */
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
    // A press counts even if the number goes while the finger is down.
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
