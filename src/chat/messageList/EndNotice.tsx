import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';

/** Stands above the first message of a conversation. */
export function EndNotice({ isDemo }: { isDemo: boolean }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.box}>
      <Icon name="lock" size={16} color={c.notice} />
      <Text style={styles.text}>{t(isDemo ? 'thread.demoNotice' : 'thread.notice')}</Text>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  box: {
    maxWidth: 440,
    flexDirection: 'row',
    alignSelf: 'center',
    gap: 10,
    marginVertical: 14,
    marginHorizontal: 12,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: c.accentTint2,
    backgroundColor: c.panel,
  },
  text: { ...type.caption, flexShrink: 1, color: c.notice },
}));
