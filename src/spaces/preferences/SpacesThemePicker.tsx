/*
 * Lets the user pick the theme of the spaces from a group of cards, each with a small drawing of
 * the theme. The cards come from one list: three fixed options followed by the shared themes.
 * Pressing a card writes its id to the preferences, and the same stored id decides which card is
 * marked. The drawings take their colours from the palette of their own option, while the cards
 * around them use the current theme.
 */
import { StyleSheet, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { mix } from '@/theme/colours';
import type { ThemePalette } from '@/theme/palettes';
import { SPACES_DARK, SPACES_LIGHT, THEMES } from '@/theme/themes';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { spacesStyles, useS } from '../kit/tokens';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { Titled } from './controls';

/**
 * The shape the entries of THEMES must have too, since they are spread into the same list. `id` is
 * what gets stored, so renaming one leaves a stored choice without a matching card.
 */
interface ThemeOption {
  id: string;
  label: string;
  palette: ThemePalette;
  /** A second theme, shown in the right half of the swatch. */
  half?: ThemePalette;
}

export function SpacesThemePicker() {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const chosenId = useSpacesPrefs((prefs) => prefs.spacesTheme);
  const set = useSpacesPrefs((prefs) => prefs.set);
  // Built during rendering because the labels of the first three depend on the language. Ids must
  // be unique across these and THEMES: they serve as React keys, and two equal ones would both
  // appear checked.
  const options: ThemeOption[] = [
    { id: 'auto', label: t('spaces.pref.matchDevice'), palette: SPACES_DARK, half: SPACES_LIGHT },
    { id: 'spaces-dark', label: t('spaces.pref.spacesDark'), palette: SPACES_DARK },
    { id: 'spaces-light', label: t('spaces.pref.spacesLight'), palette: SPACES_LIGHT },
    ...THEMES,
  ];

  return (
    <Titled title={t('spaces.pref.spacesTheme')} description={t('spaces.pref.spacesThemeHint')}>
      {options.map(({ id, label, palette, half }) => (
        <Hoverable
          key={id}
          role="radio"
          aria-checked={id === chosenId}
          aria-label={label}
          onPress={() => set('spacesTheme', id)}
          style={[styles.card, id === chosenId && styles.chosen]}
        >
          <View style={styles.swatch}>
            <Miniature palette={palette} />
            {half && <Miniature palette={half} />}
          </View>
          <View style={styles.caption}>
            <Text numberOfLines={2} style={styles.label}>
              {label}
            </Text>
            {id === chosenId && <Ico name="checkmark-circle" size={16} color={S.accentLight} />}
          </View>
        </Hoverable>
      ))}
    </Titled>
  );
}

/** A small picture of the theme, with rail, sidebar and two messages. */
function Miniature({ palette }: { palette: ThemePalette }) {
  // These colours go in as inline styles, since they differ from one drawing to the next. Only
  // sizes and positions can live in the static `mini` styles.
  const { name, bg, panel, raised, field, text, faint, accent } = palette;
  // The palette named 'dark' gets its rail from its background mixed with black; the others use
  // their `field` colour.
  const rail = name === 'dark' ? mix(bg, '#000000', 0.45) : field;

  return (
    <View style={mini.whole}>
      <View style={[mini.rail, { backgroundColor: rail }]}>
        <View style={[mini.space, { backgroundColor: accent }]} />
        <View style={[mini.space, { backgroundColor: raised, borderRadius: 4 }]} />
      </View>
      <View style={[mini.sidebar, { backgroundColor: panel }]}>
        <View style={[mini.bar, { backgroundColor: faint }]} />
        <View style={[mini.bar, { backgroundColor: text, opacity: 0.8 }]} />
        <View style={[mini.bar, { backgroundColor: faint }]} />
      </View>
      <View style={[mini.main, { backgroundColor: bg }]}>
        <View style={[mini.message, { backgroundColor: raised }]} />
        <View style={[mini.message, mini.own, { backgroundColor: accent }]} />
      </View>
    </View>
  );
}

/**
 * Rail and sidebar have fixed widths, 44 together, and the message area takes the rest. A card of
 * 150 has 147 inside its borders, so a single drawing leaves 103 for messages. With two halves of
 * 73.5 each, 29.5 remain. `own` must follow `message` in the style array, because it overrides the
 * width of 70%.
 */
const mini = StyleSheet.create({
  whole: { flex: 1, flexDirection: 'row' },
  rail: { width: 14, paddingTop: 6, alignItems: 'center', gap: 4 },
  space: { width: 8, height: 8, borderRadius: 2.5 },
  sidebar: { width: 30, paddingHorizontal: 5, paddingTop: 8, gap: 5 },
  bar: { height: 3, borderRadius: 2, opacity: 0.6 },
  main: { flex: 1, padding: 5, justifyContent: 'flex-end', gap: 4 },
  message: { width: '70%', height: 9, borderRadius: 4 },
  own: { width: '50%', alignSelf: 'flex-end' },
});

/**
 * The border is 1.5 wide in both states and `chosen` changes only its colour, so selecting a card
 * doesn't shift the layout. `overflow` clips the square swatch to the rounded corners.
 */
const useStyles = spacesStyles((S) => ({
  card: {
    width: 150,
    borderRadius: 10,
    borderWidth: 1.5,
    borderColor: S.borderLight,
    overflow: 'hidden',
  },
  chosen: { borderColor: S.accent },
  swatch: { height: 64, flexDirection: 'row' },
  caption: {
    minHeight: 36,
    paddingHorizontal: 10,
    paddingVertical: 4,
    flexDirection: 'row',
    alignItems: 'center',
  },
  label: { flex: 1, color: S.text, fontSize: 13, fontWeight: '500' },
}));
