/*
 * Renders a labelled group of chips for picking one number from a list. The parent holds the
 * selection: a press only reports through `onChange`, and the highlight moves when the new `value`
 * comes back as a prop. The chips wrap over several rows, or share one scrolling row if `isLong`
 * is set.
 */
import { type ComponentRef, useRef } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Chip } from '@/ui/Chip';

interface ChipChoiceProps {
  label: string;
  choices: number[];
  nameOf: (choice: number) => string;
  value: number;
  onChange: (choice: number) => void;
  /** Shows the choices in one scrolling row. */
  isLong?: boolean;
}

export function ChipChoice({ label, choices, nameOf, value, onChange, isLong }: ChipChoiceProps) {
  const styles = useStyles();
  const row = useRef<ComponentRef<typeof ScrollView>>(null);

  const chips = choices.map((choice) => (
    <View
      key={choice}
      // Scroll to the selected chip, which may be far to the right.
      onLayout={({ nativeEvent: { layout } }) => {
        // Stopping 48 short of the chip keeps the end of the one before it in view: a chip at x =
        // 300 scrolls to 252. In the wrapping layout `row.current` is null, so nothing happens.
        if (choice === value) row.current?.scrollTo({ x: layout.x - 48, animated: false });
      }}
    >
      <Chip label={nameOf(choice)} active={choice === value} onPress={() => onChange(choice)} />
    </View>
  ));
  return (
    <View role="group" aria-label={label} style={styles.group}>
      <Text style={styles.label}>{label}</Text>
      {isLong ? (
        <ScrollView
          ref={row}
          horizontal
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={styles.long}
        >
          {chips}
        </ScrollView>
      ) : (
        <View style={styles.short}>{chips}</View>
      )}
    </View>
  );
}

const useStyles = makeStyles((_c, type) => ({
  group: { gap: 8 },
  label: type.label,
  short: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  long: { gap: 8, paddingBottom: 6 },
}));
