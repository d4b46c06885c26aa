/*
 * Renders each option as a radio button in a shared frame and marks the one that equals `value`.
 * The choice is not stored here: a press reports the option through `onChange`, and the mark moves
 * when the caller passes the new `value`. The type parameter ties the options, the value and the
 * callback to the same set of values.
 */
import { Text, View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pressy } from './Pressy';

interface SegmentedProps<Value extends string | number> {
  /**
   * The values are also the keys of the buttons, so they must be unique.
   */
  options: readonly { value: Value; label: string }[];
  value: Value;
  onChange: (value: Value) => void;
  /** Name of the group for screen readers. */
  label?: string;
}

/** A row of buttons to choose one of a few options. */
export function Segmented<Value extends string | number>({
  options,
  value,
  onChange,
  label,
}: SegmentedProps<Value>) {
  const styles = useStyles();
  return (
    <View role="radiogroup" aria-label={label} style={styles.group}>
      {options.map((option) => {
        // A strict comparison, so the number 1 doesn't match the text "1". If no option matches,
        // none is marked.
        const isChosen = option.value === value;
        // Pressing the chosen option calls `onChange` again with the same value.
        return (
          <Pressy
            key={option.value}
            role="radio"
            aria-checked={isChosen}
            onPress={() => onChange(option.value)}
            scaleTo={0.95}
            hitSlop={4}
            style={[styles.option, isChosen && styles.chosen]}
          >
            <Text style={[styles.label, isChosen && styles.chosenLabel]}>{option.label}</Text>
          </Pressy>
        );
      })}
    </View>
  );
}

/**
 * Options that don't fit into one row wrap into the next. An option is at least 36 high, and its
 * `hitSlop` of 4 above and below makes that 44 for touches.
 */
const useStyles = makeStyles((c, _type, f) => ({
  group: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignSelf: 'flex-start',
    gap: 4,
    padding: 4,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.raised,
  },
  option: {
    minHeight: 36,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: 10,
  },
  chosen: { backgroundColor: c.text },
  label: { fontFamily: f.medium, fontSize: 13.5, color: c.muted },
  chosenLabel: { color: c.bg },
}));
