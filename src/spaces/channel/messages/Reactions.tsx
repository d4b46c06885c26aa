/*
 * Shows the reactions below a message as chips with an emoji and a count, followed by a button for
 * adding another. Nothing is stored here: a press goes to toggleReaction, and the chips change
 * when the message arrives with new reactions.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { spacesStyles } from '../../kit/tokens';
import type { SpaceMessage } from '../../model/message';
import { useMyId } from '../../state/selectors';
import { toggleReaction } from './rowHandlers';

interface ReactionsProps {
  message: SpaceMessage;
  /** Only passed if the person may add reactions. */
  onAdd?: (message: SpaceMessage) => void;
}

/**
 * MessageItem renders this only if there is at least one reaction, so the add button never stands
 * alone under a message.
 */
export function Reactions({ message, onAdd }: ReactionsProps) {
  const t = useT();
  const styles = useStyles();
  const myId = useMyId();

  return (
    <View style={styles.chips}>
      {message.reactions.map(({ emoji, userIds }) => {
        // The list of user ids gives both the count and the pressed state. With two ids, one of
        // them the person's own, the chip shows 2 and is marked as pressed.
        const isMine = userIds.includes(myId);
        // The emoji is the key, so it may occur only once per message, with all its users in one
        // entry.
        return (
          <Hoverable
            key={emoji}
            aria-label={`${emoji} ${userIds.length}`}
            aria-pressed={isMine}
            onPress={() => toggleReaction(message, emoji)}
            hoverStyle={!isMine && styles.hovered}
            style={[styles.chip, isMine && styles.mine]}
          >
            <Text numberOfLines={1} style={styles.emoji}>
              {emoji}
            </Text>
            <Text style={[styles.count, isMine && styles.myCount]}>{userIds.length}</Text>
          </Hoverable>
        );
      })}
      {onAdd && (
        <Hoverable
          aria-label={t('spaces.msg.addReaction')}
          onPress={() => onAdd(message)}
          hoverStyle={styles.hovered}
          style={[styles.chip, styles.add]}
        >
          <Ico name="happy-outline" size={16} />
          <Text style={styles.count}>+</Text>
        </Hoverable>
      )}
    </View>
  );
}

/**
 * A chip is never wider than the row. Its emoji text may shrink and is cut to one line, so the
 * count stays visible beside a long one. The own style comes after the chip style and replaces its
 * border and background.
 */
const useStyles = spacesStyles((S) => ({
  chips: { paddingTop: 4, flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  chip: {
    maxWidth: '100%',
    minHeight: 28,
    paddingHorizontal: 7,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
  },
  add: { gap: 1 },
  hovered: { borderColor: S.text3 },
  mine: { borderColor: S.accent, backgroundColor: S.active },
  emoji: { flexShrink: 1, color: S.text, fontSize: 15 },
  count: { color: S.text2, fontSize: 13, fontWeight: '600' },
  myCount: { color: S.accentLight },
}));
