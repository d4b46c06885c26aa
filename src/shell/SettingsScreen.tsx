import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { Rise } from '@/ui/motion/Rise';
import { askToLogOut } from './logOut';
import { TabScreen } from './TabScreen';

/** Who is signed in here, and the way out. */
export function SettingsScreen() {
  const t = useT();
  const styles = useStyles();
  const user = useAuthStore((state) => state.user);
  const isDemo = useAuthStore((state) => state.isDemo);
  const name = user?.displayName || user?.username || '?';
  return (
    <TabScreen tab="settings">
      <Rise style={styles.account}>
        <Avatar name={name} size={72} ring />
        <View style={styles.names}>
          <Text style={styles.name}>{name}</Text>
          <Text style={styles.handle}>{isDemo ? t('settings.demoAccount') : user?.email}</Text>
        </View>
        <Button
          label={t(isDemo ? 'settings.leaveDemo' : 'settings.logout')}
          icon="logout"
          variant="dangerSoft"
          size="md"
          onPress={askToLogOut}
        />
      </Rise>
    </TabScreen>
  );
}

const useStyles = makeStyles((_c, type) => ({
  account: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 20, padding: 32 },
  names: { alignSelf: 'stretch', gap: 4 },
  name: { ...type.h3, textAlign: 'center' },
  handle: { ...type.bodyMuted, textAlign: 'center' },
}));
