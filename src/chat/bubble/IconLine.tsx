import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';

interface IconLineProps {
  icon?: IconName;
  text: string;
  isOwn: boolean;
  /** For words that are the app's, not the sender's. */
  isQuiet?: boolean;
  numberOfLines?: number;
  /** Follows the text. */
  children?: ReactNode;
}

/** What a bubble says of a message that is no text. */
export function IconLine({ icon, text, isOwn, isQuiet, numberOfLines, children }: IconLineProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const quiet = isOwn ? c.mineMeta : c.muted;
  return (
    <View style={styles.row}>
      {icon && <Icon name={icon} size={17} color={quiet} style={styles.icon} />}
      <Text
        numberOfLines={numberOfLines}
        style={[
          styles.text,
          { color: isOwn ? c.onMine : c.text },
          isQuiet && [styles.quiet, { color: quiet }],
        ]}
      >
        {text}
        {children}
      </Text>
    </View>
  );
}

const useStyles = makeStyles((_c, type) => ({
  row: { flexDirection: 'row', gap: 7 },
  // In the middle of the first line.
  icon: { marginTop: (type.body.lineHeight - 17) / 2 },
  text: { ...type.body, flexShrink: 1 },
  quiet: { fontStyle: 'italic' },
}));
