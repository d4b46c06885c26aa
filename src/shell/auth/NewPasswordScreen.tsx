import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { MotionView } from '@/ui/motion/Motion';
import { useShake } from '@/ui/motion/useShake';
import { AuthShell } from './AuthShell';
import { checkNewPassword, hasProblems } from './authRules';
import { FormTitle } from './FormTitle';
import { PasswordField } from './PasswordField';
import { PasswordStrength } from './PasswordStrength';
import { Points } from './Points';
import { useEntries } from './useEntries';

/** Follows the link of a reset mail. */
export function NewPasswordScreen() {
  const t = useT();
  const styles = useStyles();
  const { setNewPassword, isLoading } = useAuthStore();
  const { style: shakeStyle, shake } = useShake();
  const { entries, field, setProblems } = useEntries({ password: '', confirmation: '' });
  const [isShown, setShown] = useState(false);

  async function save() {
    if (isLoading) return;
    const problems = checkNewPassword(entries.password, entries.confirmation);
    setProblems(problems);
    if (hasProblems(problems)) return shake();

    const { success, error } = await setNewPassword(entries.password);
    if (!success) {
      shake();
      notify(t('auth.savePasswordFailed'), error);
    }
    // Saved, even where the sign-in after it has failed.
    if (!useAuthStore.getState().needsNewPassword) router.replace('/');
  }

  return (
    <AuthShell headline={t('auth.headline')} panel={<Points />}>
      <MotionView style={[styles.form, shakeStyle]}>
        <View style={styles.greeting}>
          <FormTitle>{t('auth.newPassword')}</FormTitle>
          <Text style={styles.muted}>{t('auth.newPasswordSub')}</Text>
        </View>
        <View>
          <PasswordField
            {...field('password')}
            label={t('auth.password')}
            placeholder={t('auth.newPasswordPlaceholder')}
            isShown={isShown}
            onToggle={() => setShown(!isShown)}
            autoComplete="new-password"
          />
          {entries.password !== '' && <PasswordStrength password={entries.password} />}
        </View>
        <PasswordField
          {...field('confirmation')}
          label={t('auth.confirmPassword')}
          icon="shieldCheck"
          placeholder={t('auth.confirmPlaceholder')}
          isShown={isShown}
          autoComplete="new-password"
          onSubmitEditing={save}
        />
        <Button label={t('auth.savePassword')} loading={isLoading} onPress={save} />
      </MotionView>
    </AuthShell>
  );
}

const useStyles = makeStyles((_c, type) => ({
  form: { gap: 18 },
  greeting: { gap: 6 },
  muted: type.bodyMuted,
}));
