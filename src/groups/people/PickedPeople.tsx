/*
 * Shows the picked people as buttons that remove them, under a heading with their number. The
 * parent owns the list: a press calls `onRemove`, and the button goes away when `people` comes
 * back without that person. One set of buttons serves both layouts, and `isWide` selects their
 * style, picture size and container.
 */
import { Text, View } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Eyebrow } from '@/ui/Eyebrow';
import { Icon } from '@/ui/icons/Icon';
import { Pop } from '@/ui/motion/Pop';
import { Pressy } from '@/ui/Pressy';
import { ScrollArea } from '@/ui/ScrollArea';
import { useLayout } from '@/ui/useLayout';

interface PickedPeopleProps {
  people: UserSummary[];
  onRemove: (person: UserSummary) => void;
}

/**
 * The people picked for a new group, as chips on wide screens and as a strip of bubbles on phones.
 */
export function PickedPeople({ people, onRemove }: PickedPeopleProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const count = people.length;

  // A bubble has room for one word, so "Asha Rao" becomes "Asha" there, while a chip shows the
  // whole name. The label for screen readers has the whole name in both layouts.
  const buttons = people.map((person) => (
    <Pop key={person.id}>
      <Pressy
        aria-label={t('newGroup.remove', { name: person.displayName })}
        onPress={() => onRemove(person)}
        style={isWide ? styles.chip : styles.bubble}
      >
        <Avatar name={person.displayName} size={isWide ? 26 : 52} />
        <Text numberOfLines={1} style={styles.name}>
          {isWide ? person.displayName : person.displayName.split(' ')[0]}
        </Text>
        <View style={!isWide && styles.badge}>
          <Icon name="close" size={12} color={c.muted} />
        </View>
      </Pressy>
    </Pop>
  ));

  // The comparisons with 0 matter: `count && …` would yield the number 0 for an empty list, and
  // React Native can't render a bare number outside of a `Text`.
  return (
    <View style={styles.block}>
      <Eyebrow>{count > 0 ? t('newGroup.membersCount', { count }) : t('newGroup.members')}</Eyebrow>
      {count === 0 && <Text style={styles.hint}>{t('newGroup.pickHint')}</Text>}
      {count > 0 && isWide && <View style={styles.chips}>{buttons}</View>}
      {count > 0 && !isWide && <ScrollArea horizontal>{buttons}</ScrollArea>}
    </View>
  );
}

/**
 * In a chip, `flexShrink` lets a long name give way, so that the cross stays within the 220
 * points. Only bubbles use `badge`, which lifts the cross out of the column and into the corner,
 * with a border in the background colour around it.
 */
const useStyles = makeStyles((c, type) => ({
  block: { gap: 10 },
  hint: type.caption,
  name: { ...type.label, flexShrink: 1, maxWidth: '100%', color: c.text },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  chip: {
    maxWidth: 220,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    padding: 5,
    paddingRight: 12,
    borderRadius: 18,
    backgroundColor: c.raised,
  },
  bubble: { width: 68, alignItems: 'center', gap: 4, borderRadius: 12, outlineOffset: -2 },
  badge: {
    position: 'absolute',
    top: 0,
    right: 4,
    padding: 3,
    borderRadius: 11,
    borderWidth: 2,
    borderColor: c.bg,
    backgroundColor: c.field,
  },
}));
