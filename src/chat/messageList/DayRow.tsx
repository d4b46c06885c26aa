/*
 * Draws the label it is given as a small centred pill; `threadItems` has already chosen and
 * translated the day name by the time it gets here.
 */
import { Text } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';

/** The name of a day, above its first message. */
export function DayRow({ label }: { label: string }) {
  const styles = useStyles();
  return <Text style={styles.pill}>{label}</Text>;
}

const useStyles = makeStyles((c, type) => ({
  pill: {
    ...type.small,
    alignSelf: 'center',
    marginTop: 14,
    marginBottom: 6,
    paddingVertical: 4,
    paddingHorizontal: 12,
    borderRadius: 12,
    overflow: 'hidden',
    color: c.muted,
    backgroundColor: c.raised,
  },
}));
