/*
 * Groups the reactions to a message by emoji and shows each group as a chip under the bubble. A
 * press hands the emoji to the caller, which decides what happens. Nothing is stored here, so the
 * counts come afresh from the list on each render.
 */
import { Text } from 'react-native';
import type { Reaction } from '@/core/storage/messageRecord';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pop } from '@/ui/motion/Pop';
import { Pressy } from '@/ui/Pressy';

interface ReactionsProps {
  reactions: Reaction[];
  /**
   * Without it the chips are disabled and only show the counts.
   */
  onPress?: (emoji: string) => void;
}

/** One chip for each emoji, in the order of their first reactions. */
export function Reactions({ reactions, onPress }: ReactionsProps) {
  const styles = useStyles();
  // A Map keeps the order in which keys were first added, and raising a count doesn't move its
  // key. The reactions A, B, A give A with 2 and then B with 1, and B shows no number.
  const counts = new Map<string, number>();
  for (const { emoji } of reactions) counts.set(emoji, (counts.get(emoji) ?? 0) + 1);
  return (
    <Pop style={styles.row}>
      {Array.from(counts, ([emoji, count]) => (
        <Pressy
          key={emoji}
          disabled={!onPress}
          onPress={() => onPress?.(emoji)}
          aria-label={count > 1 ? `${emoji} ${count}` : emoji}
          hitSlop={8}
          hoverStyle={styles.hovered}
          style={styles.chip}
        >
          <Text numberOfLines={1} style={styles.emoji}>
            {emoji}
          </Text>
          {count > 1 && <Text style={styles.count}>{count}</Text>}
        </Pressy>
      ))}
    </Pop>
  );
}

const useStyles = makeStyles((c, type) => ({
  // Overlaps the lower edge of the bubble.
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 4, marginTop: -6, marginHorizontal: 10 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    maxWidth: 120,
    minHeight: 26,
    paddingHorizontal: 8,
    borderRadius: 13,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.panel,
  },
  hovered: { borderColor: c.accentLine },
  emoji: { flexShrink: 1, fontSize: 14, lineHeight: 20, color: c.text },
  count: { ...type.small, color: c.muted },
}));
