/*
 * Draws a tinted band with the number of unread messages, marked as a heading for screen readers;
 * `threadItems` places it right above the first unread message.
 */
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';

/** Shown where the person stopped reading last time. */
export function UnreadRow({ count }: { count: number }) {
  const t = useT();
  const styles = useStyles();
  return (
    <Text role="heading" style={styles.band}>
      {t('thread.unreadDivider', { count })}
    </Text>
  );
}

const useStyles = makeStyles((c, type) => ({
  band: {
    ...type.label,
    marginVertical: 10,
    paddingVertical: 6,
    textAlign: 'center',
    color: c.accentText,
    backgroundColor: c.accentTint,
  },
}));
