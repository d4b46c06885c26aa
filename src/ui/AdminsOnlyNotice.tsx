import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from './icons/Icon';

/** Takes the place of a composer for those who may only read. */
export function AdminsOnlyNotice({ text }: { text?: string }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.strip}>
      <Icon name="megaphone" size={18} color={c.muted} />
      <Text style={styles.text}>{text ?? t('thread.adminsOnly')}</Text>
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
