/*
 * Draws the screen on which a new device signs in by showing a QR code. Without a configured
 * backend it shows a warning, and no link session is created. Otherwise the inner component
 * creates one session when it mounts, copies each reported state into React state, and chooses
 * between spinner, code and cards by the phase. The buttons act on that same session, to skip the
 * history or to ask for a new code. The phase 'done' starts a timer that leads on to the chats.
 */
import { router } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { isSupabaseConfigured } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { useKeepAwake } from '@/platform/system/keepAwake';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { DotWall } from '@/ui/brand/DotWall';
import { Wordmark } from '@/ui/brand/Wordmark';
import { FlowCard } from '@/ui/flow/FlowCard';
import { FlowHeader } from '@/ui/flow/FlowHeader';
import { Note } from '@/ui/flow/Note';
import { goBackOr } from '@/ui/goBackOr';
import { Page } from '@/ui/Page';
import { ScrollArea } from '@/ui/ScrollArea';
import { Spinner } from '@/ui/Spinner';
import { useLayout } from '@/ui/useLayout';
import { TransferBar } from '../transport/TransferBar';
import { LinkCode } from './LinkCode';
import { type DeviceLinkState, NewDeviceLinkSession } from './newDeviceLinkSession';

/** How long the result stays on the screen. A failure has more text to read. */
const DONE_MS = 800;
const FAILED_MS = 2500;

export function QrLoginScreen() {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  return (
    <Page>
      <FlowHeader title={t('auth.qrLogin')} onBack={() => goBackOr('/(auth)/login')} />
      <View style={styles.wall}>
        <DotWall />
        <ScrollArea contentContainerStyle={[styles.column, isWide && styles.wide]}>
          {isWide && <Wordmark size={30} />}
          {isSupabaseConfigured ? <Linking /> : <Note tone="warning">{t('qrLogin.noServer')}</Note>}
        </ScrollArea>
      </View>
    </Page>
  );
}

function Linking() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const [state, setState] = useState<DeviceLinkState>({ phase: 'creating' });
  // The effect below creates the session, but the buttons need it too. A ref hands it over without
  // another render. It is null until the effect has run, hence the optional calls.
  const session = useRef<NewDeviceLinkSession>(null);
  // Both final phases let the device sleep again. A new code after an error starts with
  // 'creating', so the condition then holds once more.
  useKeepAwake(state.phase !== 'done' && state.phase !== 'error');

  // Runs once per mount. The cleanup stops the session, which cancels a code that is still shown
  // and drops later reports, so none reaches the state of a screen that is gone.
  useEffect(() => {
    const begun = new NewDeviceLinkSession(setState);
    session.current = begun;
    void begun.start();
    return () => begun.stop();
  }, []);

  useEffect(() => {
    if (state.phase !== 'done') return;
    // Replaces the route, so that going back does not lead to a finished link.
    const leave = () => router.replace('/(tabs)/chats');
    const timer = setTimeout(leave, state.historyFailed ? FAILED_MS : DONE_MS);
    // Someone who leaves before the timer ends is not sent to the chats afterwards.
    return () => clearTimeout(timer);
  }, [state]);

  const spinner = <Spinner color={c.accent} />;
  if (state.phase === 'creating') return spinner;
  if (state.phase === 'waiting') return <LinkCode qr={state.qr} expiresAt={state.expiresAt} />;
  return (
    <View style={styles.cards}>
      {state.phase === 'signing-in' && (
        <FlowCard icon="check" tone="success" title={t('qrLogin.signingIn')}>
          {spinner}
        </FlowCard>
      )}
      {state.phase === 'history' && (
        <FlowCard icon="download" title={t('qrLogin.receiving')}>
          <TransferBar
            progress={state.progress}
            before="qrLogin.waitingPhone"
            hint="qrLogin.skipNote"
          />
          <Button
            label={t('qrLogin.skip')}
            variant="secondary"
            size="md"
            onPress={() => session.current?.skipHistory()}
          />
        </FlowCard>
      )}
      {state.phase === 'done' && (
        <FlowCard
          icon="check"
          tone="success"
          title={t('approve.done')}
          body={state.historyFailed ? t('qrLogin.historyFailed') : undefined}
        />
      )}
      {state.phase === 'error' && (
        <>
          <FlowCard icon="info" tone="danger" title={t('qrLogin.failed')} body={state.error} />
          <Button label={t('qrLogin.newCode')} icon="qr" onPress={() => session.current?.start()} />
        </>
      )}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  wall: { flex: 1 },
  column: { width: '100%', maxWidth: 560, alignSelf: 'center', gap: 24, padding: 20 },
  wide: { maxWidth: 960, paddingTop: 56 },
  cards: { width: '100%', maxWidth: 520, alignSelf: 'center', gap: 16 },
}));
