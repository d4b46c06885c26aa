/*
 * Shows the accent colours as round swatches that act as radio buttons. The parent holds the
 * chosen accent, and a press only reports the new colour.
 */
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { inkOn } from '@/theme/colours';
import { SPACE_ACCENTS } from '../model/templates';
import { Hoverable } from './Hoverable';
import { Ico } from './Ico';
import { spacesStyles } from './tokens';

interface AccentChoiceProps {
  /**
   * Matched exactly against `SPACE_ACCENTS`. A colour that isn't in the list, or is written in
   * another letter case, leaves no swatch marked.
   */
  accent: string;
  disabled?: boolean;
  /** Centres the colours, also when they take two lines. */
  centred?: boolean;
  onChange: (accent: string) => void;
}

/** Lets the person choose the colour of a space. */
export function AccentChoice({ accent, disabled, centred, onChange }: AccentChoiceProps) {
  const t = useT();
  const styles = useStyles();

  return (
    <View role="radiogroup" style={[styles.swatches, centred && styles.centred]}>
      {SPACE_ACCENTS.map((color) => (
        <Hoverable
          key={color}
          disabled={disabled}
          role="radio"
          aria-checked={color === accent}
          aria-label={t('spaces.create.color', { color })}
          onPress={() => onChange(color)}
          hoverStyle={styles.hovered}
          style={[styles.swatch, color === accent && styles.chosen, { backgroundColor: color }]}
        >
          {color === accent && <Ico name="checkmark" size={18} color={inkOn(color)} />}
        </Hoverable>
      ))}
    </View>
  );
}

/**
 * Hovering changes the opacity, not the background, because the background is the colour being
 * offered. The chosen border lies inside the fixed size of 38, so the swatches around it don't
 * move.
 */
const useStyles = spacesStyles((S) => ({
  swatches: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  centred: { justifyContent: 'center' },
  swatch: {
    width: 38,
    height: 38,
    borderRadius: 19,
    alignItems: 'center',
    justifyContent: 'center',
    outlineOffset: 2,
  },
  hovered: { opacity: 0.85 },
  chosen: { borderWidth: 2.5, borderColor: S.text },
}));
