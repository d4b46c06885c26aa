/*
 * Offers an accent colour, a bubble colour and a heading font, each stored as an override in the
 * appearance store. The controls keep no state of their own: a press writes one field through
 * `setCustom`, and the store's new value marks the choice. In place of a colour, null stands for
 * the theme's own, so one colour can be given up without using the reset button, which is shown
 * only while `isCustomised` holds.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { useAppearance } from '@/theme/appearanceStore';
import { ACCENT_SWATCHES, BUBBLE_SWATCHES, isCustomised } from '@/theme/customColours';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { RETRO_FONT } from '@/theme/themes';
import { Fonts } from '@/theme/typeScale';
import { Eyebrow } from '@/ui/Eyebrow';
import { Pressy } from '@/ui/Pressy';
import { Swatches } from './Swatches';

/**
 * `font` is the value that is stored, while `family` only styles the label here, so that a choice
 * is written in its own font. The first choice has no family of its own and keeps the font of the
 * button style. `as const` keeps the exact names, as the store and the translations need them
 * rather than plain strings.
 */
const FONTS = [
  { font: 'theme', label: 'themes.fontTheme', family: null },
  { font: 'classic', label: 'themes.fontClassic', family: Fonts.display },
  { font: 'retro', label: 'themes.fontRetro', family: RETRO_FONT },
] as const;

/** Lets the person choose colours and a heading font, which replace those of any theme. */
export function Customisation() {
  const t = useT();
  // For a script other than Latin, a hint appears above the fonts. The choices can still be
  // pressed.
  const { f } = useTheme();
  const styles = useStyles();
  // Taken without a selector, so this component renders again after any change in the appearance
  // store.
  const { custom, setCustom, resetCustom } = useAppearance();

  // In the font buttons the order of the styles matters: `family` has to follow `fontName` to
  // replace its font. The style of the chosen button sets only the colour, so the label keeps its
  // font when chosen.
  return (
    <View style={styles.section}>
      <View style={styles.top}>
        <Eyebrow>{t('themes.customize')}</Eyebrow>
        {isCustomised(custom) && (
          <Pressy aria-label={t('themes.reset')} onPress={resetCustom} scaleTo={0.95} hitSlop={12}>
            <Text style={styles.reset}>{t('themes.reset')}</Text>
          </Pressy>
        )}
      </View>
      <View style={styles.card}>
        <Text style={styles.title}>{t('themes.accent')}</Text>
        <Text style={styles.hint}>{t('themes.accentHint')}</Text>
        <Swatches
          label={t('themes.accent')}
          colours={ACCENT_SWATCHES}
          chosen={custom.accent}
          onChoose={(accent) => setCustom({ accent })}
        />
        <View style={styles.line} />
        <Text style={styles.title}>{t('themes.bubble')}</Text>
        <Swatches
          label={t('themes.bubble')}
          colours={BUBBLE_SWATCHES}
          chosen={custom.bubble}
          onChoose={(bubble) => setCustom({ bubble })}
        />
        <View style={styles.line} />
        <Text style={styles.title}>{t('themes.font')}</Text>
        {f.script !== 'latin' && <Text style={styles.hint}>{t('themes.fontLatinOnly')}</Text>}
        <View role="radiogroup" aria-label={t('themes.font')} style={styles.fonts}>
          {FONTS.map(({ font, label, family }) => (
            <Pressy
              key={font}
              role="radio"
              aria-checked={font === custom.font}
              aria-label={t(label)}
              onPress={() => setCustom({ font })}
              scaleTo={0.96}
              style={[styles.font, font === custom.font && styles.chosenFont]}
            >
              <Text
                style={[
                  styles.fontName,
                  family && { fontFamily: family },
                  font === custom.font && styles.chosenFontName,
                ]}
              >
                {t(label)}
              </Text>
            </Pressy>
          ))}
        </View>
      </View>
    </View>
  );
}

/**
 * The line's margin of 6 and the card's gap of 10 add up to 16 on both sides of the line, the same
 * as the card's padding. `flex: 1` gives the font buttons equal widths, however long their labels
 * are.
 */
const useStyles = makeStyles((c, type, f) => ({
  section: { gap: 10 },
  // Has a fixed height, so that the swatches don't move when the reset button appears.
  top: {
    height: 22,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 4,
  },
  reset: { ...type.label, color: c.accentText },
  card: {
    gap: 10,
    padding: 16,
    borderRadius: 18,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  title: { ...type.body, fontFamily: f.semibold },
  hint: type.caption,
  line: { height: 1, marginVertical: 6, backgroundColor: c.line },
  fonts: { flexDirection: 'row', gap: 4, padding: 4, borderRadius: 12, backgroundColor: c.field },
  font: { flex: 1, justifyContent: 'center', paddingVertical: 9, borderRadius: 9 },
  chosenFont: { backgroundColor: c.accent },
  fontName: { fontFamily: f.semibold, fontSize: 14, textAlign: 'center', color: c.muted },
  chosenFontName: { color: c.onAccent },
}));
