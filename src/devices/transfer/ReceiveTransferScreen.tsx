/*
 * Shows the new phone's half of a transfer, with one view for each state that `useReceiving`
 * returns. `Receiving` checks the states in turn and returns early, so only a failure reaches the
 * last view. The hook is called there and not in the outer component because mounting it already
 * starts a transfer. A demo account, which gets only a note, therefore never starts one.
 */
import { router } from 'expo-router';
import { Text } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { FlowCard } from '@/ui/flow/FlowCard';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { Spinner } from '@/ui/Spinner';
import { CodeCard } from '../CodeCard';
import { TransferBar } from '../transport/TransferBar';
import { useReceiving } from './useReceiving';

export function ReceiveTransferScreen() {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  return (
    <FlowScreen title={t('transfer.receiveTitle')}>
      {isDemo ? <Note>{t('transfer.demo')}</Note> : <Receiving />}
    </FlowScreen>
  );
}

function Receiving() {
  const t = useT();
  const { c } = useTheme();
  const flow = useFlowStyles();
  const { state, retry, startOver } = useReceiving();

  if (state.is === 'preparing') return <Spinner color={c.accent} />;
  if (state.is === 'waiting')
    return (
      <>
        <CodeCard qr={state.qr}>
          <Text style={flow.body}>{t('transfer.receiveHint')}</Text>
        </CodeCard>
        <Note icon="lock">{t('transfer.receiveNote')}</Note>
      </>
    );
  // Shared by the views for receiving and for failure. `startOver` drops the request and the
  // chunks received so far, and the old phone has to scan a new code.
  const beginAnew = (
    <Button label={t('transfer.startOver')} variant="secondary" onPress={startOver} />
  );
  if (state.is === 'receiving')
    return (
      <>
        <FlowCard icon="download" title={t('transfer.receiving')}>
          <TransferBar
            progress={state.progress}
            before="transfer.waitingOld"
            hint="transfer.resumeHint"
          />
        </FlowCard>
        {/* The import no longer needs the old phone, so there is no reason to start over. */}
        {state.progress.phase !== 'importing' && beginAnew}
      </>
    );
  // `dismissTo` goes back to the chats instead of stacking them on top of this finished screen.
  if (state.is === 'done')
    return (
      <>
        <FlowCard
          icon="check"
          tone="success"
          title={t('transfer.received')}
          body={t('transfer.receivedBody', { count: state.rows })}
        />
        <Button
          label={t('transfer.goToChats')}
          iconRight="arrowRight"
          onPress={() => router.dismissTo('/(tabs)/chats')}
        />
      </>
    );
  // Only `failed` is left here, so `state.error` exists. Retrying keeps the same receiver, with
  // its request and any chunks it still holds.
  return (
    <>
      <FlowCard icon="info" tone="danger" title={t('transfer.failed')} body={state.error} />
      <Button label={t('common.retry')} icon="refresh" onPress={retry} />
      {beginAnew}
    </>
  );
}
