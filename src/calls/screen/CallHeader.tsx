import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { useLayout } from '@/ui/useLayout';

export function CallHeader({ title, detail }: { title: string; detail: string }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  return (
    <View style={styles.header}>
      <IconButton
        icon={isWide ? 'back' : 'down'}
        variant="glass"
        label={t('call.minimise')}
        onPress={() => goBackOr('/(tabs)/chats')}
      />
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
  // As much on the right as the button takes on the left.
  header: { flexDirection: 'row', alignItems: 'center', gap: 8, padding: 14, paddingRight: 66 },
  texts: { flex: 1, alignItems: 'center', gap: 2 },
  title: { ...type.name, maxWidth: '100%', color: c.onStage },
  line: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 5 },
  detail: { ...type.caption, flexShrink: 1, color: c.onStageMuted, fontVariant: ['tabular-nums'] },
}));
