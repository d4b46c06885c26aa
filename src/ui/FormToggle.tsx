import { Pressable, Text, View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Toggle } from './Toggle';

interface FormToggleProps {
  label: string;
  hint?: string;
  value: boolean;
  onChange: (value: boolean) => void;
}

/**
 * A switch with a label, for forms and sheets. A press anywhere in the row changes it, but
 * keyboards and screen readers reach only the switch itself.
 */
export function FormToggle({ label, hint, value, onChange }: FormToggleProps) {
  const styles = useStyles();
  return (
    <Pressable accessible={false} tabIndex={-1} onPress={() => onChange(!value)} style={styles.row}>
      <View style={styles.texts}>
        <Text style={styles.label}>{label}</Text>
        {hint && <Text style={styles.hint}>{hint}</Text>}
      </View>
      <Toggle label={label} value={value} onValueChange={onChange} />
    </Pressable>
  );
}

const useStyles = makeStyles((_c, type) => ({
  row: { minHeight: 44, flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, gap: 2 },
  label: type.body,
  hint: type.caption,
}));
