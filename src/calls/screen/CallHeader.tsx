import { Text, View } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { Icon, type IconName } from '@/ui/icons/Icon';

/** The button in the corner that leaves the call's screen, but not the call. */
export interface CallExit {
  icon: IconName;
  label: string;
  onPress: () => void;
}

interface CallHeaderProps {
  title: string;
  detail: string;
  exit: CallExit;
}

export function CallHeader({ title, detail, exit }: CallHeaderProps) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.header}>
      <IconButton variant="glass" {...exit} />
      <View style={styles.texts}>
        <Text role="heading" numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        <View style={styles.line}>
          <Icon name="lock" size={12} color={c.onStageMuted} />
          <Text numberOfLines={1} style={styles.detail}>
            {detail}
          </Text>
        </View>
      </View>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  // The padding on the right matches the button on the left, so that the title is centred.
  header: { flexDirection: 'row', alignItems: 'center', gap: 8, padding: 14, paddingRight: 66 },
  texts: { flex: 1, alignItems: 'center', gap: 2 },
  title: { ...type.name, maxWidth: '100%', color: c.onStage },
  line: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 5 },
  detail: { ...type.caption, flexShrink: 1, color: c.onStageMuted, fontVariant: ['tabular-nums'] },
}));
