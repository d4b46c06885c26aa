/*
 * Opens an invite from the route's token. `Content` picks a view from the sign-in state, and only
 * signed-in people outside the demo reach `Preview`, which looks the invite up. The result is
 * either an `InvitationCard` or a card with the error and a way back.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { DotWall } from '@/ui/brand/DotWall';
import { FlowCard } from '@/ui/flow/FlowCard';
import { goBackOr } from '@/ui/goBackOr';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { ScrollArea } from '@/ui/ScrollArea';
import { ButtonSpinner } from '../ButtonSpinner';
import { parseInviteLink } from '../inviteLinks';
import { InvitationCard } from './InvitationCard';
import { type Invitation, readInvitation } from './invitation';

const goBack = () => goBackOr('/');

/** The screen that invite links open, also for people who are not signed in. */
export function JoinScreen() {
  const t = useT();
  return (
    <Page>
      <ScreenHeader title={t('join.title')} onBack={goBack} />
      <View style={styles.body}>
        <DotWall />
        <ScrollArea contentContainerStyle={styles.column}>
          <Content />
        </ScrollArea>
      </View>
    </Page>
  );
}

/**
 * The order of the checks matters. Demo mode comes first, so no invite is looked up there.
 * `isAuthenticated` comes before `isLoading`, so a signed-in person keeps the preview even while
 * the auth store is loading.
 */
function Content() {
  const t = useT();
  const { token } = useLocalSearchParams<'/join/[token]'>();
  const isLoading = useAuthStore((state) => state.isLoading);
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const isDemo = useAuthStore((state) => state.isDemo);

  if (isDemo) return <FlowCard icon="link" title={t('join.invited')} body={t('join.demo')} />;
  // The key remounts the preview for another token. Without it, the previous invitation would stay
  // visible, with its button, until the new one had loaded.
  if (isAuthenticated) return <Preview key={token} link={token} />;
  if (isLoading) return <ButtonSpinner />;
  return (
    <FlowCard icon="link" title={t('join.invited')} body={t('join.signIn')}>
      <Button
        label={t('auth.signIn')}
        iconRight="arrowRight"
        onPress={() => router.replace('/(auth)/login')}
        style={styles.wide}
      />
    </FlowCard>
  );
}

/**
 * Null means that the lookup is still running, which shows the spinner.
 */
function Preview({ link }: { link: string }) {
  const t = useT();
  const [invitation, setInvitation] = useState<Invitation | null>(null);
  useEffect(() => {
    // A malformed token parses to null, which `readInvitation` turns into the text for an invalid
    // invite. It never rejects, so the promise needs no catch. No host is passed, so the host
    // isn't checked here.
    void readInvitation(parseInviteLink(link)).then(setInvitation);
  }, [link]);

  if (!invitation) return <ButtonSpinner />;
  if (invitation.kind !== 'error') return <InvitationCard invitation={invitation} />;
  return (
    <FlowCard icon="link" tone="danger" title={t('join.cantOpen')} body={invitation.message}>
      <Button label={t('common.back')} variant="ghost" onPress={goBack} style={styles.wide} />
    </FlowCard>
  );
}

const styles = StyleSheet.create({
  body: { flex: 1 },
  column: {
    flexGrow: 1,
    width: '100%',
    maxWidth: 520,
    alignSelf: 'center',
    justifyContent: 'center',
    gap: 12,
    padding: 20,
  },
  wide: { alignSelf: 'stretch' },
});
