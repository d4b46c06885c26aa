/*
 * Shows round colour choices in a wrapping row, led by one for the theme's own colour. It keeps no
 * state: the pressed colour, or null, goes to `onChoose`, and the mark moves when the parent
 * passes a new `chosen`.
 */
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { inkOn } from '@/theme/colours';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';

interface SwatchesProps {
  label: string;
  /**
   * Each colour is also its React key and is compared with `chosen` as text, so the list must not
   * repeat a colour, and the stored one must be written in the same way.
   */
  colours: readonly string[];
  /** Null means the theme's own colour, which is the first choice. */
  chosen: string | null;
  onChoose: (colour: string | null) => void;
}

export function Swatches({ label, colours, chosen, onChoose }: SwatchesProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Null is compared like any colour, so the first swatch gets the ring when nothing is chosen. It
  // keeps its own icon, while a chosen colour gets a check in an ink picked to suit it.
  return (
    <View role="radiogroup" aria-label={label} style={styles.row}>
      {[null, ...colours].map((colour) => (
        <Pressy
          key={colour}
          role="radio"
          aria-checked={colour === chosen}
          aria-label={colour ?? t('themes.themeDefault')}
          onPress={() => onChoose(colour)}
          scaleTo={0.9}
          style={[styles.ring, colour === chosen && styles.chosen]}
        >
          <View style={[styles.swatch, colour ? { backgroundColor: colour } : styles.ofTheme]}>
            {!colour && <Icon name="refresh" size={14} color={c.muted} />}
            {colour && colour === chosen && (
              <Icon name="check" size={14} strokeWidth={2.6} color={inkOn(colour)} />
            )}
          </View>
        </Pressy>
      ))}
    </View>
  );
}

/**
 * The ring has its border even when not chosen, only transparent, so choosing doesn't shift the
 * row. A swatch of 34 with padding and border of 2 each per side takes up 42.
 */
const useStyles = makeStyles((c) => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  ring: { padding: 2, borderRadius: 22, borderWidth: 2, borderColor: 'transparent' },
  chosen: { borderColor: c.text },
  swatch: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 17,
  },
  ofTheme: { borderWidth: 1, borderColor: c.line2, backgroundColor: c.field },
}));
