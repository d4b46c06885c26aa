import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';

interface IconLineProps {
  icon?: IconName;
  text: string;
  isOwn: boolean;
  /** For texts that the app wrote, not the sender. */
  isQuiet?: boolean;
  numberOfLines?: number;
  /** Shown after the text. */
  children?: ReactNode;
}

/** An icon and a text, for messages that are not plain text. */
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
  // Centres the icon on the first line.
  icon: { marginTop: (type.body.lineHeight - 17) / 2 },
  text: { ...type.body, flexShrink: 1 },
  quiet: { fontStyle: 'italic' },
}));
