/*
 * Draws a dashed, pressable row in place of a collapsed run of messages. It keeps no state: a
 * press calls `onShow`, `MessageList` adds the run's id to its revealed runs, and `threadItems`
 * then returns the messages one by one instead of this row.
 */
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';

interface LockedRowProps {
  /**
   * At least 2 when it comes from `threadItems`, which leaves a single unreadable message as a
   * bubble.
   */
  count: number;
  onShow: () => void;
}

/** One row that replaces several messages which this device could not read. */
export function LockedRow({ count, onShow }: LockedRowProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Also serves as the spoken label, which stays complete when the visible text is cut after two
  // lines.
  const text = t('thread.lockedRun', { count });
  return (
    <Pressy
      onPress={onShow}
      aria-label={text}
      scaleTo={0.98}
      hoverStyle={styles.hovered}
      style={styles.row}
    >
      <Icon name="lock" size={16} color={c.muted} />
      <Text numberOfLines={2} style={styles.text}>
        {text}
      </Text>
      <Text style={styles.show}>{t('thread.lockedShow')}</Text>
    </Pressy>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  row: {
    maxWidth: 460,
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'center',
    gap: 10,
    marginVertical: 8,
    marginHorizontal: 12,
    paddingVertical: 8,
    paddingHorizontal: 14,
    borderRadius: 14,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: c.line3,
    backgroundColor: c.wall,
  },
  hovered: { backgroundColor: c.panel },
  text: { ...type.caption, flexShrink: 1 },
  show: { ...type.caption, fontFamily: f.semibold, color: c.accentText },
}));
