/*
 * Shows the themes as a group of radio cards, with following the device as the first one.
 * `ThemeCards` builds the list and passes its own props on to each card; a card then reads from
 * the appearance store whether it is chosen and writes its id there when pressed. Each picture
 * uses the card's own palette, while the frame, texts and badge use the theme in use.
 */
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { type Phrase, useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useAppearance } from '@/theme/appearanceStore';
import { ThemeGradient } from '@/theme/ThemeGradient';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { THEMES, type ThemeDefinition } from '@/theme/themes';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { Mini, SystemMini } from './Mini';

interface ThemeCardsProps {
  /** Sets the width of each card. */
  cardStyle: StyleProp<ViewStyle>;
  /** Also shows the tagline, the gradient and the theme's own font. */
  detailed?: boolean;
}

/**
 * Exported because the screen has to subtract the same gap when it works out how many cards fit in
 * a row.
 */
export const CARD_GAP = 12;

/** Lets the person choose a theme, or follow the device's light or dark mode. */
export function ThemeCards(look: ThemeCardsProps) {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  // Copies each theme, so the shared definitions keep their untranslated taglines. The cast
  // switches off the check that a tagline is a known phrase, so a new theme needs its tagline
  // among the phrases.
  const themes = THEMES.map((theme) => ({ ...theme, tagline: tx(theme.tagline as Phrase) }));
  // Has the shape of a theme but no palette, which makes its card draw the half light, half dark
  // picture. Its id is stored like that of any theme.
  const system = {
    id: 'system',
    label: t('settings.themes.system'),
    tagline: t('themes.systemHint'),
  };
  return (
    <View role="radiogroup" aria-label={t('settings.theme')} style={styles.grid}>
      {[system, ...themes].map((theme) => (
        <ThemeCard key={theme.id} theme={theme} {...look} />
      ))}
    </View>
  );
}

/**
 * The intersection makes just the palette optional: the other required fields stay required, since
 * the first part still demands them.
 */
interface ThemeCardProps extends ThemeCardsProps {
  /** Without a palette, the card stands for the device's light or dark mode. */
  theme: Omit<ThemeDefinition, 'palette'> & Partial<ThemeDefinition>;
}

function ThemeCard({ theme, cardStyle, detailed }: ThemeCardProps) {
  const t = useT();
  const { c, f } = useTheme();
  const styles = useStyles();
  const { id, label, tagline, isNew, palette } = theme;
  // Selects a yes or no rather than the id, so a new choice triggers this subscription only in the
  // card that loses the mark and the one that gains it.
  const isChosen = useAppearance((state) => state.theme === id);
  const setTheme = useAppearance((state) => state.setTheme);
  // Holds a font name only if the card is detailed, the script is Latin and the palette names a
  // font. Otherwise it is some falsy value, and the label keeps the font of its normal style.
  const ownFont = detailed && f.script === 'latin' && palette?.displayFont;

  // The strip, the tag and the badge follow the picture, so they are painted over it. Tag and
  // badge sit in opposite corners, because a new theme can also be the chosen one.
  return (
    <Pressy
      role="radio"
      aria-checked={isChosen}
      aria-label={label}
      onPress={() => setTheme(id)}
      style={[styles.card, cardStyle]}
    >
      <View style={[styles.tile, isChosen && styles.chosenTile]}>
        {palette ? <Mini p={palette} /> : <SystemMini />}
        {detailed && palette?.gradient && (
          <ThemeGradient colors={palette.gradient} style={styles.strip} />
        )}
        {detailed && isNew && <Text style={styles.tag}>{t('themes.new').toUpperCase()}</Text>}
        {isChosen && (
          <MotionView style={[styles.badge, fadeIn]}>
            <Icon name="check" size={12} strokeWidth={2.6} color={c.onAccent} />
          </MotionView>
        )}
      </View>
      <View style={styles.texts}>
        <Text
          numberOfLines={2}
          style={[
            styles.label,
            isChosen && styles.chosenLabel,
            ownFont ? { fontFamily: ownFont, fontSize: 15 } : null,
          ]}
        >
          {label}
        </Text>
        {detailed && (
          <Text numberOfLines={2} style={styles.tagline}>
            {tagline}
          </Text>
        )}
      </View>
    </Pressy>
  );
}

/**
 * The tile stays 112 high when chosen: the thicker border goes inwards and leaves 108 instead of
 * 110 for the picture. The tag swaps the colours of text and background to stand out in any theme.
 * Its letters are spaced only in Latin script, as spacing would pull apart the joined letters of a
 * script such as Arabic. `minWidth: 0` lets a card become narrower than its content.
 */
const useStyles = makeStyles((c, type, f) => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: CARD_GAP },
  card: { gap: 8, minWidth: 0 },
  tile: {
    height: 112,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.panel,
    overflow: 'hidden',
  },
  chosenTile: { borderWidth: 2, borderColor: c.accent },
  strip: { position: 'absolute', top: 0, left: 0, right: 0, height: 4 },
  tag: {
    position: 'absolute',
    top: 10,
    left: 8,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 6,
    overflow: 'hidden',
    fontFamily: f.bold,
    fontSize: 9.5,
    letterSpacing: f.script === 'latin' ? 0.6 : 0,
    color: c.bg,
    backgroundColor: c.text,
  },
  badge: {
    position: 'absolute',
    top: 10,
    right: 8,
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 11,
    backgroundColor: c.accent,
  },
  texts: { gap: 1, paddingHorizontal: 2 },
  label: { ...type.bodyMuted, fontFamily: f.semibold },
  chosenLabel: { color: c.text },
  tagline: { ...type.caption, fontSize: 12, color: c.faint },
}));
