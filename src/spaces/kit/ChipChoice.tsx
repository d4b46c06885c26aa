/*
 * Puts a labelled group of chips together as radio buttons. The parent holds the value, and a
 * press reports the value of that option.
 */
import { StyleSheet, View } from 'react-native';
import { Chip } from './Chip';
import { SectionLabel } from './SectionLabel';

interface ChipChoiceProps<Value> {
  label: string;
  /**
   * `spoken` replaces the label for screen readers, for when the short text is unclear aloud.
   */
  options: readonly { value: Value; label: string; spoken?: string }[];
  disabled?: boolean;
  /**
   * Compared with `===` and turned into a string for the key, so options need distinct text forms:
   * 1 and "1" would clash.
   */
  value: Value;
  onChange: (value: Value) => void;
}

/** Lets the person choose one of a few short values. */
export function ChipChoice<Value>({
  label,
  options,
  value,
  disabled,
  onChange,
}: ChipChoiceProps<Value>) {
  return (
    <View style={styles.choice}>
      <SectionLabel>{label}</SectionLabel>
      <View role="radiogroup" aria-label={label} style={styles.chips}>
        {options.map((option) => (
          <Chip
            key={String(option.value)}
            aria-label={option.spoken ?? option.label}
            disabled={disabled}
            role="radio"
            label={option.label}
            chosen={option.value === value}
            onPress={() => onChange(option.value)}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  choice: { gap: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
});
