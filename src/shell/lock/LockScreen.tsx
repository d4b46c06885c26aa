import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/icons/Icon';
import { unlock } from './appLock';
import { useAppLockSupport } from './appLockSupport';

export function LockScreen() {
  const tx = useTx();
  const { c } = useTheme();
  const styles = useStyles();
  const support = useAppLockSupport();
  const method = tx(support?.available ? support.label : 'device passcode');
  return (
    <View style={styles.screen}>
      <View style={styles.badge}>
        <Icon name="lock" size={34} color={c.accent} />
      </View>
      <Text role="heading" style={styles.title}>
        {tx('Halu is locked')}
      </Text>
      <Text style={styles.text}>
        {/* If the device's screen lock was removed, explain how to get in again. */}
        {support?.available === false
          ? tx(support.reason)
          : tx('Unlock with your {{method}} to continue.', { method })}
      </Text>
      <Button label={tx('Unlock')} icon="fingerprint" onPress={unlock} style={styles.button} />
    </View>
  );
}

/** Shown while the app is in the background. */
export function PrivacyCover() {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.screen}>
      <Icon name="shieldCheck" size={44} color={c.accent} />
      <Text style={styles.title}>Halu</Text>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    padding: 24,
    backgroundColor: c.bg,
  },
  badge: {
    width: 76,
    height: 76,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 38,
    backgroundColor: c.accentTint,
  },
  title: { ...type.h3, fontSize: 20, textAlign: 'center' },
  text: { ...type.bodyMuted, textAlign: 'center' },
  button: { marginTop: 20 },
}));
