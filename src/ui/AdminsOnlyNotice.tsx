import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from './icons/Icon';

/** Takes the place of a composer for those who may only read. */
export function AdminsOnlyNotice({ text, isDeleted }: { text?: string; isDeleted?: boolean }) {
  const t = useT();
  const tx = useTx();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.strip}>
      <Icon name={isDeleted ? 'trash' : 'megaphone'} size={18} color={c.muted} />
      <Text style={styles.text}>
        {text ?? (isDeleted ? tx('This group has been deleted.') : t('thread.adminsOnly'))}
      </Text>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  strip: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    paddingVertical: 12,
    paddingHorizontal: 16,
    borderTopWidth: 1,
    borderTopColor: c.line,
    backgroundColor: c.panel,
  },
  text: { ...type.bodyMuted, flexShrink: 1 },
}));
