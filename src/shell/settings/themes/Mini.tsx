/*
 * Draws miniature chats from plain views. The colours come from the palette passed in, not from
 * the theme in use, so a card can show a theme before it is chosen. Both pictures fill their
 * parent, which therefore has to have a height.
 */
import { StyleSheet, View } from 'react-native';
import { dark, light, type ThemePalette } from '@/theme/palettes';

/** A tiny chat in the colours of a palette. */
export function Mini({ p }: { p: ThemePalette }) {
  const theirs = { backgroundColor: p.theirs, borderWidth: 1, borderColor: p.line };
  return (
    <View style={[styles.chat, { backgroundColor: p.bg }]}>
      <View style={[styles.bubble, theirs, { width: '62%' }]} />
      <View style={[styles.bubble, styles.mine, { backgroundColor: p.mine }]} />
      <View style={[styles.bubble, theirs, { width: '40%' }]} />
      <View style={styles.composer}>
        <View style={[styles.dot, { flex: 1, backgroundColor: p.field }]} />
        <View style={[styles.dot, { width: 9, backgroundColor: p.accent }]} />
      </View>
    </View>
  );
}

/** One chat, light on the left and dark on the right. */
export function SystemMini() {
  // Each half holds a chat of twice its own width and cuts off the rest. In a picture 100 wide,
  // the left half shows points 0 to 50 of the light chat and the right half points 50 to 100 of
  // the dark one, so the bubbles meet in the middle as one chat.
  return (
    <View style={styles.halves}>
      <View style={styles.half}>
        <View style={[styles.whole, { left: 0 }]}>
          <Mini p={light} />
        </View>
      </View>
      <View style={styles.half}>
        <View style={[styles.whole, { right: 0 }]}>
          <Mini p={dark} />
        </View>
      </View>
    </View>
  );
}

/**
 * The 200% of `whole` refers to the half around it, and `overflow` in `half` does the cutting.
 */
const styles = StyleSheet.create({
  chat: { flex: 1, justifyContent: 'center', gap: 5, padding: 9 },
  bubble: { height: 10, borderRadius: 5 },
  mine: { width: '54%', alignSelf: 'flex-end' },
  composer: { flexDirection: 'row', gap: 4, marginTop: 3 },
  dot: { height: 9, borderRadius: 4.5 },
  halves: { flex: 1, flexDirection: 'row' },
  half: { flex: 1, overflow: 'hidden' },
  whole: { position: 'absolute', top: 0, bottom: 0, width: '200%' },
});
