/*
 * Turns the username in the route into a profile. Content goes through the cases in a fixed order:
 * demo, signed out, still loading, found, and at last a warning for an unknown name or an error.
 * The lookup depends on a signed-in user, so its key is null without one.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { Spinner } from '@/ui/Spinner';
import { useLoaded } from '@/ui/useLoaded';
import { resolveUsername } from '../verification/contactVerification';
import { LinkedProfile } from './LinkedProfile';
import { FINGERPRINT_RE, USERNAME_RE } from './qrTexts';

/** The screen that profile links and QR codes open, also for people who are not signed in. */
export function UserLinkScreen() {
  const t = useT();
  return (
    <FlowScreen title={t('ulink.title')}>
      <Content />
    </FlowScreen>
  );
}

function Content() {
  const t = useT();
  const { c } = useTheme();
  const params = useLocalSearchParams<{ username?: string; fp?: string }>();
  const username = String(params.username ?? '').toLowerCase();
  // A value that doesn't match the pattern gives undefined, and the profile is then shown without
  // a fingerprint.
  const fingerprint = FINGERPRINT_RE.exec(String(params.fp))?.[0];
  const { user, isDemo, isLoading } = useAuthStore();
  // A name that doesn't match the pattern gives null without a request, and ends in the same
  // warning as an unknown one.
  const found = useLoaded(user && !isDemo ? username : null, async () =>
    USERNAME_RE.test(username) ? resolveUsername(username) : null,
  );

  if (isDemo) return <Note>{t('ulink.demo', { username })}</Note>;
  // Without the check of isLoading, people who are signed in would see the request to sign in
  // while their session is still loading.
  if (!user && !isLoading)
    return (
      <>
        <Note icon="user">{t('ulink.signIn', { username })}</Note>
        <Button
          label={t('auth.signIn')}
          iconRight="arrowRight"
          onPress={() => router.replace('/(auth)/login')}
        />
      </>
    );
  if (!user || !found) return <Spinner color={c.accent} />;
  if (found.value)
    return <LinkedProfile ownUserId={user.id} profile={found.value} fingerprint={fingerprint} />;
  return (
    <Note tone="warning">
      {found.error ? friendlyError(found.error) : t('ulink.notFound', { username })}
    </Note>
  );
}
