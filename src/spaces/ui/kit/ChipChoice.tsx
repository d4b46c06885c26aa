/*
 * Draws a labelled row of chips that acts as a radio group. It keeps no choice of its own: a press
 * reports the option's value through onChange, and the chosen chip moves only when the caller
 * passes that value back.
 */
import { Text, View } from 'react-native';
import { Hoverable } from './Hoverable';
import { SectionLabel } from './SectionLabel';
import { spacesStyles } from './tokens';

interface ChipChoiceProps<Value> {
  label: string;
  /**
   * The labels are also the React keys, so they must differ within one list.
   */
  options: readonly { value: Value; label: string }[];
  value: Value;
  /**
   * Also called when the chosen chip is pressed again.
   */
  onChange: (value: Value) => void;
}

/** One of a few short values. */
export function ChipChoice<Value>({ label, options, value, onChange }: ChipChoiceProps<Value>) {
  const styles = useStyles();

  return (
    <View style={styles.choice}>
      <SectionLabel>{label}</SectionLabel>
      <View role="radiogroup" aria-label={label} style={styles.chips}>
        {options.map((option) => {
          // Strict equality, so objects match only by reference. If no option equals the value, no
          // chip is checked.
          const isChosen = option.value === value;
          return (
            <Hoverable
              key={option.label}
              role="radio"
              aria-checked={isChosen}
              aria-label={option.label}
              onPress={() => onChange(option.value)}
              hoverStyle={isChosen ? {} : undefined}
              style={[styles.chip, isChosen && styles.chosen]}
            >
              <Text style={[styles.text, isChosen && styles.chosenText]}>{option.label}</Text>
            </Hoverable>
          );
        })}
      </View>
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  choice: { gap: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  chip: {
    minWidth: 40,
    minHeight: 32,
    paddingHorizontal: 12,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: S.borderLight,
    alignItems: 'center',
    justifyContent: 'center',
  },
  chosen: { backgroundColor: S.active, borderColor: S.activeBorder },
  text: { color: S.text2, fontSize: 13, fontWeight: '500' },
  chosenText: { color: S.accentLight },
}));
