/*
 * Lets a person choose a new password and leaves the screen once the store no longer asks for one.
 * Saving checks both entries, passes the password to the store and reports a failure with a shake
 * and a dialog. The store's needsNewPassword decides about leaving, not the result of the request,
 * because the two can differ.
 */
import { router } from 'expo-router';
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
import { NewPasswordFields } from './NewPasswordFields';
import { Points } from './Points';
import { useEntries } from './useEntries';

/** Opens after the link in an email for resetting the password. */
export function NewPasswordScreen() {
  const t = useT();
  const styles = useStyles();
  const { setNewPassword, isLoading } = useAuthStore();
  const { style: shakeStyle, shake } = useShake();
  const { entries, field, setProblems } = useEntries({ password: '', confirmation: '' });

  async function save() {
    // The confirmation field's submit key also calls this, so the check keeps a second request
    // from starting while one is running.
    if (isLoading) return;
    const problems = checkNewPassword(entries.password, entries.confirmation);
    setProblems(problems);
    if (hasProblems(problems)) return shake();

    // The request can change needsNewPassword, so the code below reads it through getState
    // afterwards. A value taken during rendering would still be the one from before the request.
    const { success, error } = await setNewPassword(entries.password);
    // Does not return, because a failure can also end with leaving the screen. If the password was
    // saved but signing in failed, the person gets the dialog and is redirected too.
    if (!success) {
      shake();
      notify(t('auth.savePasswordFailed'), error);
    }
    // Either the password was saved, even if signing in failed afterwards, or the person needs a
    // new link.
    if (!useAuthStore.getState().needsNewPassword) router.replace('/');
  }

  return (
    <AuthShell headline={t('auth.headline')} panel={<Points />}>
      <MotionView style={[styles.form, shakeStyle]}>
        <View style={styles.greeting}>
          <FormTitle>{t('auth.newPassword')}</FormTitle>
          <Text style={styles.muted}>{t('auth.newPasswordSub')}</Text>
        </View>
        <NewPasswordFields
          password={field('password')}
          confirmation={field('confirmation')}
          onSubmit={save}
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
