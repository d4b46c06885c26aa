/*
 * Shows a box that fades in with one button for each person, made of an avatar and a name. It
 * keeps no state and does no filtering: the caller decides who is in the list and when it is
 * shown. A press hands the name back through `onPick`, and putting it into the text is left to the
 * caller. An empty array still draws the empty box with its border.
 */
import { Text } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from './Avatar';
import { fadeIn } from './motion/entering';
import { lasting, MotionView } from './motion/Motion';
import { Pressy } from './Pressy';

interface MentionListProps {
  /**
   * The `id` serves only as the key of the row, so it must be unique. Two people may have the same
   * name, but `onPick` then gets the same text for both.
   */
  people: Pick<UserSummary, 'id' | 'displayName'>[];
  onPick: (displayName: string) => void;
}

/** Lists people who can be mentioned, after an "@" was typed. */
export function MentionList({ people, onPick }: MentionListProps) {
  const t = useT();
  const styles = useStyles();
  return (
    <MotionView
      role="group"
      aria-label={t('thread.mentionSomeone')}
      style={[styles.list, fadeIn, lasting(150)]}
    >
      {people.map(({ id, displayName }) => (
        <Pressy
          key={id}
          onPress={() => onPick(displayName)}
          aria-label={t('thread.mention', { name: displayName })}
          scaleTo={0.98}
          hoverStyle={styles.hovered}
          style={styles.person}
        >
          <Avatar name={displayName} size={30} />
          <Text numberOfLines={1} style={styles.name}>
            {displayName}
          </Text>
        </Pressy>
      ))}
    </MotionView>
  );
}

/**
 * The corners fit into each other: the radius of 16 less the padding of 6 gives 10 for the rows.
 * The negative `outlineOffset` replaces the 2 of `Pressy` and draws the focus outline inside the
 * row, away from its neighbours.
 */
const useStyles = makeStyles((c, type) => ({
  list: {
    padding: 6,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.panel,
  },
  person: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 8,
    borderRadius: 10,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint2 },
  name: { ...type.body, flexShrink: 1 },
}));
