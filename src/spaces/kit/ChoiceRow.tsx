/*
 * A full-width row for one option, with an icon, a label, an optional hint and a mark at the end.
 * It keeps no state: `chosen` sets the look, and a press only calls `onPress`.
 */
import type { ReactElement } from 'react';
import { Text, View } from 'react-native';
import { Hoverable } from './Hoverable';
import { Ico, type IcoName } from './Ico';
import { spacesStyles, useS } from './tokens';

interface ChoiceRowProps {
  /** The name of an icon, or an element to show instead. */
  icon?: IcoName | ReactElement;
  label: string;
  hint?: string;
  /** Several rows can be chosen together. */
  multiple?: boolean;
  /**
   * With `multiple`, the parent still has to switch this on and off, since the flag changes just
   * the role and the mark.
   */
  chosen: boolean;
  onPress: () => void;
}

/**
 * The first name is for a row that isn't chosen and the second for one that is. A chosen row with
 * `multiple` therefore takes `MARKS.checkbox[1]`.
 */
const MARKS = {
  radio: ['radio-button-off', 'radio-button-on'],
  checkbox: ['square-outline', 'checkbox'],
} as const;

export function ChoiceRow({ icon, label, hint, multiple, chosen, onPress }: ChoiceRowProps) {
  const S = useS();
  const styles = useStyles();
  const role = multiple ? 'checkbox' : 'radio';
  // Colours the mark and a named icon. An element passed as `icon` is shown as it is.
  const color = chosen ? S.accentLight : S.text2;

  return (
    <Hoverable
      role={role}
      aria-checked={chosen}
      aria-label={label}
      onPress={onPress}
      hoverStyle={chosen ? {} : undefined}
      style={[styles.row, chosen && styles.chosen]}
    >
      {typeof icon === 'string' ? <Ico name={icon} size={22} color={color} /> : icon}
      <View style={styles.texts}>
        <Text style={styles.label}>{label}</Text>
        {hint ? <Text style={styles.hint}>{hint}</Text> : null}
      </View>
      <Ico name={MARKS[role][chosen ? 1 : 0]} color={color} />
    </Hoverable>
  );
}

/**
 * The transparent border reserves its space, so a row doesn't change size when it is chosen.
 */
const useStyles = spacesStyles((S) => ({
  row: {
    minHeight: 42,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: 'transparent',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  chosen: { backgroundColor: S.active, borderColor: S.activeBorder },
  texts: { flex: 1, gap: 1 },
  label: { color: S.text, fontSize: 15, fontWeight: '500' },
  hint: { color: S.text2, fontSize: 12.5 },
}));
