/*
 * Draws a single pressable row from two numbers and keeps no state of its own. The parent supplies
 * the counts and decides what a press does. Unread messages take precedence over the number of
 * chats, both in what is shown and in what a screen reader says.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Badge } from '@/ui/Badge';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';

interface ArchivedEntryProps {
  /** How many chats are archived, and how many messages in them are unread. */
  count: number;
  unread: number;
  onPress: () => void;
}

/** A row that opens the archived chats. It is hidden if there are none. */
export function ArchivedEntry({ count, unread, onPress }: ArchivedEntryProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // This return has to stay below the hooks, because React needs the same hooks to run in each
  // render, also when `count` changes to or from 0.
  if (count === 0) return null;
  const name = t('chats.archived');
  // With 5 chats and 3 unread messages, the badge shows 3 and the label includes it. With none
  // unread, a faint 5 is shown and the label is just the name.
  return (
    <Pressy
      aria-label={unread > 0 ? t('chats.unreadA11y', { name, count: unread }) : name}
      onPress={onPress}
      scaleTo={0.98}
      hoverStyle={styles.hovered}
      style={styles.row}
    >
      <View style={styles.tile}>
        <Icon name="archive" size={22} color={c.muted} />
      </View>
      <Text style={styles.title}>{name}</Text>
      {unread > 0 ? <Badge count={unread} /> : <Text style={styles.count}>{count}</Text>}
    </Pressy>
  );
}

/**
 * The negative `outlineOffset` draws the row's outline inside its edge.
 */
const useStyles = makeStyles((c, type) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 13,
    marginHorizontal: 8,
    marginBottom: 10,
    paddingHorizontal: 12,
    borderRadius: 18,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  tile: {
    width: 52,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 17,
    backgroundColor: c.raised,
  },
  title: { ...type.name, flex: 1 },
  count: { ...type.caption, color: c.faint },
}));
