/*
 * Lets a person sign in with a password, Google, a demo account or a QR code, or request a link
 * for resetting the password. The entries and their problems live in useEntries, while the login
 * calls and the loading state come from the auth store. Signing in with a password checks the
 * entries, calls login and hands the result to report, which shakes the form and opens a dialog
 * after a failure. Nothing here navigates after a success, because AuthLayout redirects once the
 * store says that the person is signed in.
 */
import { router } from 'expo-router';
import { type ComponentRef, useRef, useState } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { type AuthResult, authRepository } from '@/core/auth/authRepository';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Note } from '@/ui/flow/Note';
import { GoogleButton } from '@/ui/GoogleButton';
import { fadeIn, riseIn } from '@/ui/motion/entering';
import { lasting, MotionView, startingAfter } from '@/ui/motion/Motion';
import { useShake } from '@/ui/motion/useShake';
import { GOES_ON } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { useLayout } from '@/ui/useLayout';
import { AuthShell } from './AuthShell';
import { checkSignIn, hasProblems, isEmail } from './authRules';
import { EmailField } from './EmailField';
import { FormTitle } from './FormTitle';
import { hasBackend } from './hasBackend';
import { PasswordField } from './PasswordField';
import { Points } from './Points';
import { TextLink } from './TextLink';
import { useEntries } from './useEntries';

export function LoginScreen() {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { login, loginWithGoogle, loginAsDemo, isLoading, wasLoggedOut } = useAuthStore();
  const { style: shakeStyle, shake } = useShake();
  const { runAlone } = useAction();
  const { entries, field, setProblems } = useEntries({ email: '', password: '' });
  const [isShown, setShown] = useState(false);
  const passwordInput = useRef<ComponentRef<typeof TextInput>>(null);
  // Trimmed in one place, so the checks, the login and the reset link all use the same address.
  // The password is used as typed, because spaces may belong to it.
  const email = entries.email.trim();

  async function signIn() {
    // The password field's submit key calls this too, and unlike the buttons it does not depend on
    // the loading state. This check keeps a second login from starting while one is running.
    if (isLoading || !hasBackend()) return;
    const problems = checkSignIn(email, entries.password);
    // Set even if there are no problems, so that those of an earlier attempt disappear.
    setProblems(problems);
    if (hasProblems(problems)) return shake();
    const result = await login(email, entries.password);
    // Set the focus before the dialog opens, because closing it restores the current focus.
    if (!result.success) passwordInput.current?.focus();
    // Does nothing after a success, so it needs no condition here.
    report(result);
  }

  // The entries play no part in this, so nothing is checked and no field gets the focus.
  async function signInWithGoogle() {
    if (hasBackend()) report(await loginWithGoogle());
  }

  /** The result is null if the person closed the Google page. */
  function report(result: AuthResult | null) {
    // Closing the Google page is a decision and not a failure, so it causes neither a shake nor a
    // dialog.
    if (!result || result.success) return;
    shake();
    // With || an empty message is replaced by the general text as well, which ?? would not do.
    notify(t('auth.signInFailed'), result.error || t('auth.signInFailedBody'));
  }

  async function sendResetLink() {
    if (!isEmail(email)) {
      // Merges into the earlier problems instead of replacing them, so one shown at the password
      // stays. The link needs only the email, so the password is not checked here.
      setProblems((before) => ({ ...before, email: { text: 'auth.errEmailFirst' } }));
      return shake();
    }
    if (!hasBackend()) return;
    // A double tap must not send two requests. Each request replaces the secret that the link in
    // the previous email needs.
    await runAlone('auth.resetFailed', async () => {
      const { success, error } = await authRepository.sendPasswordReset(email);
      // The request reports a failure in its result. Throwing it skips the confirmation below and
      // leaves the failure to runAlone, which was given the text for it.
      if (!success) throw new Error(error);
      notify(t('auth.resetSent'), t('auth.resetSentBody', { email }));
    });
  }

  // Built once for two places. The two opposite conditions on isWide below make sure that exactly
  // one of them shows it.
  const newHere = (
    <MotionView
      style={[styles.footer, isWide && styles.centred, fadeIn, lasting(300), startingAfter(160)]}
    >
      <Text style={styles.muted}>{t('auth.newHere')}</Text>
      <TextLink label={t('auth.createAccount')} onPress={() => router.navigate('/(auth)/signup')} />
    </MotionView>
  );

  // The outer view carries only the shake, so it does not compete with the entrance animations of
  // the parts inside. Those start in steps of 40: the greeting at once, the email after 40, the
  // password after 80, the buttons after 120 and the link to sign up after 160.
  return (
    <AuthShell headline={t('auth.headline')} panel={<Points />}>
      <MotionView style={[styles.form, shakeStyle]}>
        <MotionView style={[styles.greeting, riseIn, lasting(320)]}>
          <FormTitle>{t('auth.welcome')}</FormTitle>
          {wasLoggedOut ? (
            <Note icon="logout">{t('auth.loggedOut')}</Note>
          ) : (
            <Text style={styles.muted}>{t('auth.welcomeSub')}</Text>
          )}
          {/* Below the form, a phone's screen would be too short to show this. */}
          {!isWide && newHere}
        </MotionView>

        <MotionView style={[riseIn, lasting(320), startingAfter(40)]}>
          <EmailField
            {...field('email')}
            {...GOES_ON}
            onSubmitEditing={() => passwordInput.current?.focus()}
          />
        </MotionView>

        <MotionView style={[riseIn, lasting(320), startingAfter(80)]}>
          <PasswordField
            {...field('password')}
            ref={passwordInput}
            label={t('auth.password')}
            placeholder={t('auth.passwordPlaceholder')}
            isShown={isShown}
            onToggle={() => setShown(!isShown)}
            autoComplete="current-password"
            returnKeyType="done"
            onSubmitEditing={signIn}
          />
          <View style={styles.forgot}>
            <TextLink label={t('auth.forgot')} onPress={sendResetLink} />
          </View>
        </MotionView>

        <MotionView style={[styles.actions, fadeIn, lasting(300), startingAfter(120)]}>
          <Button
            label={t('auth.signIn')}
            iconRight="arrowRight"
            loading={isLoading}
            onPress={signIn}
          />
          <GoogleButton
            label={t('auth.continueWithGoogle')}
            disabled={isLoading}
            onPress={signInWithGoogle}
          />
          <View style={styles.or}>
            <View style={styles.line} />
            <Text style={styles.muted}>{t('common.or')}</Text>
            <View style={styles.line} />
          </View>
          <View style={styles.others}>
            <Button
              label={t('auth.tryDemo')}
              icon="chat"
              variant="secondary"
              disabled={isLoading}
              style={styles.other}
              onPress={loginAsDemo}
            />
            <Button
              label={t('auth.qrLogin')}
              icon="qr"
              variant="secondary"
              disabled={isLoading}
              style={styles.other}
              onPress={() => router.navigate('/(auth)/qr-login')}
            />
          </View>
        </MotionView>

        {isWide && newHere}
      </MotionView>
    </AuthShell>
  );
}

/**
 * The two buttons in others share a row and grow to fill it. If their labels are too long for
 * that, the second one wraps and each takes the full width.
 */
const useStyles = makeStyles((c, type) => ({
  form: { gap: 18 },
  greeting: { gap: 6 },
  muted: type.bodyMuted,
  forgot: { alignItems: 'flex-end' },
  actions: { gap: 14 },
  or: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  others: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  other: { flexGrow: 1, paddingHorizontal: 14 },
  line: { flex: 1, height: 1, backgroundColor: c.line2 },
  footer: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 6,
  },
  centred: { justifyContent: 'center' },
}));
