/*
 * Sends this phone's history to the device whose transfer code was scanned. Without a scanned
 * code, and after a failure, the person is sent to `ScanAgain`. Otherwise `Sending` leads from a
 * confirmation through the progress to the result, and nothing is approved or sent before the
 * start button is pressed.
 */
import dayjs from 'dayjs';
import { useT } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';
import { Button } from '@/ui/Button';
import { FlowCard } from '@/ui/flow/FlowCard';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { goBackOr } from '@/ui/goBackOr';
import { approveTransferAndSend } from '../approval';
import { type ScannedCode, useHandOff } from '../handOff';
import { ScanAgain } from '../ScanAgain';
import { TransferBar } from '../transport/TransferBar';
import { WAITING } from '../transport/transferProgress';
import { useSending } from '../transport/useSending';

export function SendTransferScreen() {
  const t = useT();
  const transfer = useHandOff('transfer');
  return (
    <FlowScreen title={t('scan.title_transfer')}>
      {transfer ? (
        <Sending transfer={transfer} />
      ) : (
        <ScanAgain expect="transfer" error={t('transfer.scanFirst')} />
      )}
    </FlowScreen>
  );
}

function Sending({ transfer }: { transfer: ScannedCode<'transfer'> }) {
  const t = useT();
  const { state, send } = useSending();

  // There is no retry with the same code on this side. A failure leads back to scanning, with the
  // error shown there.
  if (state.is === 'failed') return <ScanAgain expect="transfer" error={state.error} />;
  // The warning appears only if `leftOut` is set. Its time is converted to milliseconds first,
  // because dayjs reads a number as milliseconds, and is shown as a day without the hour.
  if (state.is === 'done')
    return (
      <>
        <FlowCard
          icon="check"
          tone="success"
          title={t('transfer.sent')}
          body={t('transfer.sentBody')}
        />
        {state.leftOut && (
          <Note tone="warning">
            {t('transfer.leftOut', { date: dayjs(toMillis(state.leftOut)).format('D MMM YYYY') })}
          </Note>
        )}
        <Button label={t('common.done')} onPress={leave} />
      </>
    );
  if (state.is === 'idle')
    return (
      <>
        <FlowCard icon="smartphone" title={t('transfer.sendTitle')} body={t('transfer.sendBody')} />
        <Note icon="key">{t('transfer.keysNote')}</Note>
        <Button
          label={t('transfer.start')}
          icon="cloudUp"
          onPress={() => send((watch) => approveTransferAndSend(transfer, watch))}
        />
        <Button label={t('common.cancel')} variant="secondary" onPress={leave} />
      </>
    );
  // Every state other than failed, done and idle ends here. One that is not `sending` carries no
  // progress to show, so `WAITING` fills in for it.
  return (
    <FlowCard icon="cloudUp" title={t('transfer.sending')}>
      <TransferBar
        progress={state.is === 'sending' ? state.progress : WAITING}
        before="transfer.encryptingChats"
        hint="transfer.keepBothOpen"
        uploading="transfer.uploaded"
      />
    </FlowCard>
  );
}

/**
 * Defined below the components that use it. This works because they read it only when they render,
 * after the whole module has loaded.
 */
const leave = () => goBackOr('/devices');
