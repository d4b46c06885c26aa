import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';

/**
 * The current value at the end of a settings row. The row leads to the place where it can be
 * changed.
 */
export function ChosenValue({ value }: { value: string }) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.end}>
      <Text style={styles.value}>{value}</Text>
      <Icon name="forwardChevron" size={17} color={c.faint} />
    </View>
  );
}

const useStyles = makeStyles((_c, type) => ({
  end: { maxWidth: '40%', flexDirection: 'row', alignItems: 'center', gap: 6 },
  value: { ...type.label, flexShrink: 1, textAlign: 'right' },
}));
