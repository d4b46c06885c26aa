/*
 * Shows the two modes of a space as cards that act as radio buttons. The parent owns the choice:
 * `mode` decides which card is marked, and a press only reports its value through `onChange`. The
 * mark changes once the parent passes the new mode back.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { rgba } from '@/theme/colours';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { spacesStyles, useS } from '../kit/tokens';
import type { SpaceMode } from '../model/space';

interface ModeChoiceProps {
  mode: SpaceMode;
  /**
   * Also called when the card that is already chosen is pressed.
   */
  onChange: (mode: SpaceMode) => void;
}

export function ModeChoice({ mode, onChange }: ModeChoiceProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  // Built during rendering because the colours come from the current theme. `as const` keeps the
  // values as literals, which `onChange` and the translation keys rely on: "private" leads to
  // `spaces.create.private` and `spaces.create.privateText`.
  const options = [
    { value: 'private', icon: 'lock-closed', color: S.success },
    { value: 'community', icon: 'globe-outline', color: S.accentLight },
  ] as const;

  return (
    <View role="radiogroup" aria-label={t('spaces.create.whoTitle')} style={styles.cards}>
      {options.map(({ value, icon, color }) => {
        // The chosen card gets a border and faint tint in its own colour. Its empty hover style
        // adds nothing over that tint, while the other card leaves hovering to `Hoverable`.
        const isChosen = value === mode;
        return (
          <Hoverable
            key={value}
            role="radio"
            aria-checked={isChosen}
            aria-label={t(`spaces.create.${value}`)}
            onPress={() => onChange(value)}
            hoverStyle={isChosen ? {} : undefined}
            style={[
              styles.card,
              isChosen && { borderColor: color, backgroundColor: rgba(color, 0.08) },
            ]}
          >
            <View style={[styles.badge, { backgroundColor: rgba(color, 0.13) }]}>
              <Ico name={icon} size={22} color={color} />
            </View>
            <View style={styles.texts}>
              <Text style={styles.title}>{t(`spaces.create.${value}`)}</Text>
              <Text style={styles.text}>{t(`spaces.create.${value}Text`)}</Text>
            </View>
            <Ico
              name={isChosen ? 'radio-button-on' : 'radio-button-off'}
              size={22}
              color={isChosen ? color : S.text3}
            />
          </Hoverable>
        );
      })}
    </View>
  );
}

/**
 * The border is 1.5 wide in both states and only its colour changes, so choosing a card doesn't
 * shift the layout.
 */
const useStyles = spacesStyles((S) => ({
  cards: { gap: 10 },
  card: {
    padding: 16,
    borderRadius: 12,
    borderWidth: 1.5,
    borderColor: S.border,
    backgroundColor: S.card,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
  },
  badge: {
    width: 46,
    height: 46,
    borderRadius: 23,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, gap: 3 },
  title: { color: S.text, fontSize: 16, fontWeight: '600' },
  text: { color: S.text2, fontSize: 13, lineHeight: 19 },
}));
