/*
 * Puts a small icon, muted unless a colour is given, beside caption text.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';

interface RemarkProps {
  icon: IconName;
  /** Colour of the icon. */
  color?: string;
  children: ReactNode;
}

/** A short explanation in small print. */
export function Remark({ icon, color, children }: RemarkProps) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <Icon name={icon} size={14} color={color ?? c.muted} style={styles.icon} />
      <Text style={styles.text}>{children}</Text>
    </View>
  );
}

/**
 * The 14 must match the icon's `size` above. Half of the remaining line height centres the icon on
 * the first line: a line height of 20 gives a margin of 3.
 */
const useStyles = makeStyles((_c, type) => ({
  row: { flexDirection: 'row', gap: 8 },
  icon: { marginTop: (type.caption.lineHeight - 14) / 2 },
  text: { ...type.caption, flex: 1 },
}));
