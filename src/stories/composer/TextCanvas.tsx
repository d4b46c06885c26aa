/*
 * Draws the editor of a text story on its background colour, with swatches and a font button above
 * the text and a counter below. It keeps no state: the values arrive in `words`, and each control
 * passes only the field that it changes to `onChange`. The caller merges that change and renders
 * again.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Grain } from '@/ui/brand/Grain';
import { type InputRef, MessageInput } from '@/ui/MessageInput';
import { Pressy } from '@/ui/Pressy';
import { ScrollArea } from '@/ui/ScrollArea';
import { useStoryFont, useStoryTextStyle } from '../storyFont';
import { MAX_STORY_TEXT, STORY_FONTS, type StoryFont } from '../storyPayload';
import { FAINT_INK, INK, LINE, SHADE } from '../viewer/stageColours';

/**
 * Each colour must occur only once, because it is the React key of its swatch and is compared with
 * `bg` to find the chosen one. The order gives the spoken numbers, which start at 1, and the
 * composer starts with the first colour.
 */
export const STORY_PALETTE = [
  '#1F4E40',
  '#8A5F1E',
  '#9C5B43',
  '#3F5A73',
  '#6B4A5E',
  '#2F5F5F',
  '#4D4A73',
  '#14231E',
] as const;

export interface Words {
  text: string;
  /**
   * May be a colour outside the palette, in which case no swatch is checked.
   */
  bg: string;
  font: StoryFont;
}

interface TextCanvasProps {
  words: Words;
  /**
   * Gets only the changed fields. Using them as the complete value would lose the text when a
   * colour is chosen.
   */
  onChange: (changes: Partial<Words>) => void;
  /**
   * Owned by the composer, which also uses it to focus the input after a mention.
   */
  inputRef: InputRef;
}

/** The editor for a text story, which looks like the finished story. */
export function TextCanvas({ words: { text, bg, font }, onChange, inputRef }: TextCanvasProps) {
  const t = useT();
  const styles = useStyles();
  const fontName = `Aa · ${t(`stories.font_${font}`)}`;
  // Goes round the fonts in a circle. After the last one the index is out of range, so the first
  // follows. A font that isn't listed has index -1, and -1 + 1 leads to the first as well.
  const nextFont = STORY_FONTS[STORY_FONTS.indexOf(font) + 1] ?? STORY_FONTS[0];

  // Two hooks, `useStoryFont` and `useStoryTextStyle`, are called inside this markup. They must
  // run on every render, so the elements around them can't become conditional.
  return (
    <View style={[styles.canvas, { backgroundColor: bg }]}>
      <Grain tone="light" opacity={0.09} />
      <View style={styles.tools}>
        <View role="radiogroup" style={styles.swatches}>
          {STORY_PALETTE.map((colour, index) => (
            <Pressy
              key={colour}
              role="radio"
              aria-checked={colour === bg}
              aria-label={t('stories.background', { n: index + 1 })}
              onPress={() => onChange({ bg: colour })}
              style={styles.swatchRoom}
            >
              <View
                style={[styles.swatch, { backgroundColor: colour }, colour === bg && styles.chosen]}
              />
            </Pressy>
          ))}
        </View>
        <Pressy
          aria-label={`${t('stories.changeFont')}, ${fontName}`}
          onPress={() => onChange({ font: nextFont })}
          style={styles.fontButton}
        >
          <Text style={[useStoryFont(font), styles.fontName]}>{fontName}</Text>
        </Pressy>
      </View>
      <ScrollArea contentContainerStyle={styles.middle} style={styles.paper}>
        <Pressable
          accessible={false}
          tabIndex={-1}
          onPress={() => inputRef.current?.focus()}
          style={StyleSheet.absoluteFill}
        />
        <View style={styles.line}>
          <MessageInput
            inputRef={inputRef}
            autoFocus
            value={text}
            onChangeText={(typed) => onChange({ text: typed })}
            maxLength={MAX_STORY_TEXT}
            aria-label={t('stories.typeStatus')}
            placeholder={t('stories.typeStatus')}
            placeholderTextColor="rgba(255,255,255,0.6)"
            style={[useStoryTextStyle(text, font), styles.field]}
          />
        </View>
      </ScrollArea>
      <Text style={styles.counter}>{`${text.length}/${MAX_STORY_TEXT}`}</Text>
    </View>
  );
}

/**
 * A swatch is 28 wide with 5 of padding on each side. The chosen one is scaled to about 31, which
 * fits into these 38 without touching its neighbours. `middle` grows instead of having a fixed
 * height, so short text is centred and long text can scroll.
 */
const useStyles = makeStyles((_c, _type, f) => ({
  canvas: { flex: 1 },
  tools: { alignItems: 'center', gap: 4, padding: 8 },
  swatches: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center' },
  swatchRoom: { padding: 5, borderRadius: 20, outlineOffset: -2 },
  swatch: { width: 28, height: 28, borderRadius: 14, borderWidth: 1.5, borderColor: LINE },
  chosen: { borderWidth: 2, borderColor: INK, transform: [{ scale: 1.12 }] },
  fontButton: {
    minHeight: 34,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: 17,
    backgroundColor: SHADE,
  },
  fontName: { fontSize: 14, color: INK },
  paper: { flex: 1 },
  middle: { flexGrow: 1, justifyContent: 'center', paddingHorizontal: 20 },
  line: { flexDirection: 'row' },
  field: { flex: 1, padding: 4, outlineStyle: 'solid', outlineWidth: 0 },
  counter: {
    alignSelf: 'flex-end',
    padding: 12,
    fontFamily: f.mono,
    fontSize: 12,
    color: FAINT_INK,
  },
}));
