/*
 * Collects the details of a new account and creates it, or signs the person in through Google
 * instead. Submitting a field moves the focus to the next one, from the name through to the
 * confirmation, which submits the form. Creating the account checks the entries, tidies them,
 * calls the store and reports a failure. If the email has to be confirmed first, the person is
 * sent to the login screen, and otherwise AuthLayout redirects as soon as the store says that they
 * are signed in.
 */
import { router } from 'expo-router';
import { type ComponentRef, useRef } from 'react';
import { Text, type TextInput, View } from 'react-native';
import type { AuthResult } from '@/core/auth/authRepository';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Eyebrow } from '@/ui/Eyebrow';
import { GoogleButton } from '@/ui/GoogleButton';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { useShake } from '@/ui/motion/useShake';
import { GOES_ON, TextField } from '@/ui/TextField';
import { useLayout } from '@/ui/useLayout';
import { AuthShell } from './AuthShell';
import { checkSignUp, hasProblems } from './authRules';
import { EmailField } from './EmailField';
import { FormTitle } from './FormTitle';
import { hasBackend } from './hasBackend';
import { NewPasswordFields } from './NewPasswordFields';
import { Steps } from './Steps';
import { TextLink } from './TextLink';
import { useEntries } from './useEntries';

export function SignupScreen() {
  const t = useT();
  const styles = useStyles();
  const { c } = useTheme();
  const { isWide } = useLayout();
  const { signUp, loginWithGoogle, isLoading } = useAuthStore();
  const { style: shakeStyle, shake } = useShake();
  const { entries, field, setProblems } = useEntries({
    displayName: '',
    username: '',
    email: '',
    password: '',
    confirmation: '',
  });
  // Each ref lets the field before it pass on the focus. After a failed sign-up, the username gets
  // the focus if it is taken, and the email after every other failure. The confirmation needs no
  // ref here, because NewPasswordFields keeps that one itself.
  const usernameInput = useRef<ComponentRef<typeof TextInput>>(null);
  const emailInput = useRef<ComponentRef<typeof TextInput>>(null);
  const passwordInput = useRef<ComponentRef<typeof TextInput>>(null);

  async function createAccount() {
    // Submitting the confirmation field also leads here, so the check keeps a second account
    // request from starting while one is running.
    if (isLoading || !hasBackend()) return;
    const problems = checkSignUp(entries);
    // Replaces the problems of the last attempt, so fields that have been corrected lose theirs
    // even if others still have one.
    setProblems(problems);
    if (hasProblems(problems)) return shake();

    // Used for both the request and the dialog below, so the person reads exactly the address that
    // was sent.
    const email = entries.email.trim();
    // Spaces around the entries are removed, except in the password, where they may be intended.
    // The username is also put into lower case, so " Maya_7 " is sent as "maya_7".
    const result = await signUp({
      email,
      password: entries.password,
      username: entries.username.trim().toLowerCase(),
      displayName: entries.displayName.trim(),
    });
    // Set the focus before the dialog opens, because closing it restores the current focus.
    if (!result.success)
      (result.code === 'username_taken' ? usernameInput : emailInput).current?.focus();
    report(result);
    // Checked separately from success, because an account that waits for its confirmation needs
    // its own message and its own way off this screen.
    if (result.needsEmailConfirmation) {
      // An account that already existed gets a different text from one that has just been created.
      const body = result.isOlderAccount ? 'auth.confirmOlderBody' : 'auth.confirmEmailBody';
      notify(t('auth.confirmEmail'), t(body, { email }));
      // Replaces this screen instead of opening another on top, so going back does not lead to the
      // completed form.
      router.replace('/(auth)/login');
    }
  }

  async function signInWithGoogle() {
    // Uses none of the fields, so their problems do not stand in the way. The result can be null
    // here, unlike that of signUp.
    if (hasBackend()) report(await loginWithGoogle());
  }

  /** The result is null if the person closed the Google page. */
  function report(result: AuthResult | null) {
    // Both ways of signing up end here, and a success stays silent.
    if (!result || result.success) return;
    shake();
    notify(t('auth.signupFailed'), result.error || t('auth.signupFailedBody'));
  }

  // The title depends on the window. A narrow one shows the mobile headline above the form, so
  // only a subtitle follows, while a wide one has room for the step and a title of its own. The
  // back button in topBar appears only in a narrow window, and the link at the end of the form
  // leads to the login screen in both.
  return (
    <AuthShell
      tone="surface"
      headline={t('auth.signupHeadline')}
      mobileHeadline={t('auth.signupMobileHeadline')}
      topBar={
        <IconButton
          icon="back"
          variant="filled"
          label={t('auth.backToSignIn')}
          onPress={() => goBackOr('/(auth)/login')}
        />
      }
      panel={<Steps />}
    >
      <MotionView style={[styles.form, shakeStyle]}>
        {isWide ? (
          <MotionView style={[styles.heading, fadeIn, lasting(500)]}>
            <Eyebrow style={styles.eyebrow}>{t('auth.step', { n: 1, total: 3 })}</Eyebrow>
            <FormTitle>{t('auth.signupTitle')}</FormTitle>
          </MotionView>
        ) : (
          <Text style={styles.muted}>{t('auth.signupSub')}</Text>
        )}

        <TextField
          {...field('displayName')}
          {...GOES_ON}
          onSubmitEditing={() => usernameInput.current?.focus()}
          label={t('auth.displayName')}
          icon="user"
          placeholder={t('auth.displayNamePlaceholder')}
          autoCapitalize="words"
          autoComplete="name"
        />
        <TextField
          {...field('username')}
          {...GOES_ON}
          onSubmitEditing={() => emailInput.current?.focus()}
          ref={usernameInput}
          label={t('auth.username')}
          icon="at"
          placeholder={t('auth.usernamePlaceholder')}
          autoCapitalize="none"
          autoCorrect={false}
          autoComplete="username"
        />
        <EmailField
          {...field('email')}
          {...GOES_ON}
          onSubmitEditing={() => passwordInput.current?.focus()}
          ref={emailInput}
        />
        <NewPasswordFields
          ref={passwordInput}
          password={field('password')}
          confirmation={field('confirmation')}
          onSubmit={createAccount}
        />

        <View style={styles.note}>
          <Icon name="key" size={18} color={c.success} />
          <Text style={styles.noteText}>{t('auth.keysNote')}</Text>
        </View>

        <Button
          label={t('auth.create')}
          iconRight="arrowRight"
          loading={isLoading}
          onPress={createAccount}
        />
        <GoogleButton
          label={t('auth.continueWithGoogle')}
          disabled={isLoading}
          onPress={signInWithGoogle}
        />
        <View style={styles.footer}>
          <Text style={styles.muted}>{t('auth.haveAccount')}</Text>
          <TextLink label={t('auth.signIn')} onPress={() => router.replace('/(auth)/login')} />
        </View>
      </MotionView>
    </AuthShell>
  );
}

/**
 * In noteText, flex: 1 makes the text wrap in the space beside the icon instead of running past
 * the edge of the note.
 */
const useStyles = makeStyles((c, type) => ({
  form: { gap: 16 },
  heading: { gap: 6 },
  eyebrow: { color: c.accentText },
  muted: type.bodyMuted,
  note: {
    flexDirection: 'row',
    gap: 12,
    padding: 14,
    borderRadius: 16,
    backgroundColor: c.successTint,
  },
  noteText: { ...type.caption, flex: 1, color: c.successInk },
  footer: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 6,
  },
}));
