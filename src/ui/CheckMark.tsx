/*
 * Draws a box that fills with the accent colour when checked.
 */
import { View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from './icons/Icon';
import { Pop } from './motion/Pop';

/**
 * Only shows the state. The element around it handles presses, and screen readers read that one.
 */
export function CheckMark({ checked, round }: { checked: boolean; round?: boolean }) {
  const { c } = useTheme();
  const styles = useStyles();
  // The order matters: `checked` comes last so that its border colour replaces that of `box`.
  // `Pop` is mounted only while checked, so each new check mounts it afresh.
  return (
    <View style={[styles.box, round && styles.round, checked && styles.checked]}>
      {checked && (
        <Pop>
          <Icon name="check" size={14} strokeWidth={2.75} color={c.onAccent} />
        </Pop>
      )}
    </View>
  );
}

/**
 * The round form has a radius of 11, half of the 22 of the box.
 */
const useStyles = makeStyles((c) => ({
  box: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 7,
    borderWidth: 1.5,
    borderColor: c.line3,
  },
  round: { borderRadius: 11 },
  checked: { borderColor: c.accent, backgroundColor: c.accent },
}));
