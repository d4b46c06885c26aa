/*
 * Draws a row of emoji as buttons and hands the tapped emoji to onPick. The caller cuts the emoji
 * into rows, for which EMOJI_PER_ROW is the shared number. The emoji itself is the key of its
 * cell, so a row must not hold the same emoji twice.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import { cellKeys } from '../gridKeys';

export const EMOJI_PER_ROW = 8;

interface EmojiRowProps {
  /** As many emoji as fit into a row, or fewer in the last row. */
  emojis: string[];
  onPick: (emoji: string) => void;
}

export function EmojiRow({ emojis, onPick }: EmojiRowProps) {
  const { c } = useTheme();
  return (
    <View style={styles.row}>
      {emojis.map((emoji) => (
        // Plain buttons without animations, because there are hundreds.
        <Pressable
          key={emoji}
          role="button"
          aria-label={emoji}
          onPress={() => onPick(emoji)}
          style={({ pressed }) => [
            styles.cell,
            { outlineColor: c.accentText },
            pressed && { backgroundColor: c.accentTint2 },
          ]}
          {...cellKeys}
        >
          <Text allowFontScaling={false} style={styles.emoji}>
            {emoji}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

/**
 * A cell is 100 / 8 = 12.5% wide and square, so a last row of three emoji keeps the same cell size
 * and stays empty on the right.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  cell: {
    width: `${100 / EMOJI_PER_ROW}%`,
    aspectRatio: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    outlineOffset: -2,
  },
  emoji: { fontSize: 28, lineHeight: 36 },
});
