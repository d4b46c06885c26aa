/*
 * Shows a short status text, with a dot of the same colour before it unless `dot` is false.
 */
import { Text, View } from 'react-native';
import { spacesStyles, useS } from './tokens';

interface StatusPillProps {
  text: string;
  color?: string;
  dot?: boolean;
}

export function StatusPill({ text, color, dot = true }: StatusPillProps) {
  const S = useS();
  const styles = useStyles();
  const ink = color ?? S.success;

  return (
    <View style={styles.pill}>
      {dot && <View style={[styles.dot, { backgroundColor: ink }]} />}
      <Text style={[styles.text, { color: ink }]}>{text}</Text>
    </View>
  );
}

/**
 * `applyFonts` leaves a style that names its own family unchanged, so the letter spacing has to
 * depend on the script here.
 */
const useStyles = spacesStyles(({ font }) => ({
  pill: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  dot: { width: 6, height: 6, borderRadius: 3 },
  text: { fontFamily: font.mono, fontSize: 10, letterSpacing: font.script === 'latin' ? 1 : 0 },
}));
