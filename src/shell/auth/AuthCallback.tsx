import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { isAuthCallbackUrl } from '@/core/auth/googleSignIn';
import { t, useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { notify } from '@/ui/dialogs';
import { Spinner } from '@/ui/Spinner';
import { NewPasswordScreen } from './NewPasswordScreen';

/** Opens when the person returns from Google, or follows a link in one of our emails. */
export function AuthCallback() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const needsNewPassword = useAuthStore((state) => state.needsNewPassword);
  // After signing in with Google, the screen that started it is still loading. After a link in an
  // email, nothing is.
  const [isGoogle] = useState(() => useAuthStore.getState().isLoading);
  const [wasSignedIn] = useState(() => useAuthStore.getState().isAuthenticated);
  const link = `?${new URLSearchParams(useLocalSearchParams<Record<string, string>>())}`;

  useEffect(() => {
    const timer = setTimeout(() => follow(link, wasSignedIn), 400);
    return () => clearTimeout(timer);
  }, [link, wasSignedIn]);

  if (needsNewPassword) return <NewPasswordScreen />;
  return (
    <View style={styles.screen}>
      <Spinner size="large" color={c.accent} />
      {isGoogle && <Text style={styles.text}>{t('auth.googleFinishing')}</Text>}
    </View>
  );
}

async function follow(link: string, wasSignedIn: boolean) {
  if (isAuthCallbackUrl(link)) {
    // The person has connected their Drive, so go back to the backup screen below.
    if (wasSignedIn && router.canGoBack()) return router.back();
    const result = await useAuthStore.getState().completeOAuth(link);
    if (useAuthStore.getState().needsNewPassword) return;
    // Don't show the error, because its text may come from the link, which anybody could have
    // written.
    if (result?.success === false) notify(t('auth.linkFailed'), t('auth.linkFailedBody'));
  }
  // Close the sign-in screen below, because it would also redirect to the chats.
  if (router.canDismiss()) router.dismissAll();
  router.replace('/');
}

const useStyles = makeStyles((c, type) => ({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 24,
    backgroundColor: c.bg,
  },
  text: { ...type.bodyMuted, textAlign: 'center' },
}));
