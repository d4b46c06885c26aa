/*
 * Lets the person confirm a scanned link code, then approves the new device and sends it the
 * history. The code comes from `useHandOff`, and without one the screen asks for a scan.
 * `Approval` first looks up the device, then follows the state of `useSending` from approving
 * through sending to done. A failed lookup or a failed sending both lead back to the scanner.
 */
import { useEffect, useState } from 'react';
import { friendlyError } from '@/core/backend';
import { t, useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { FlowCard } from '@/ui/flow/FlowCard';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { goBackOr } from '@/ui/goBackOr';
import { Spinner } from '@/ui/Spinner';
import { approveLinkAndSendHistory } from '../approval';
import { type ScannedCode, useHandOff } from '../handOff';
import { ScanAgain } from '../ScanAgain';
import { TransferBar } from '../transport/TransferBar';
import { useSending } from '../transport/useSending';
import { DeviceLinkError, deviceLinkApi } from './deviceLinkApi';

/**
 * A null label is still a successful lookup. The key `error` tells the two cases apart, so a
 * success must never carry it.
 */
type Inspection = { label: string | null } | { error: string };

export function ApproveLinkScreen() {
  const t = useT();
  // The code can be taken only once and expires after five minutes, so opening this screen again
  // without a new scan gives null.
  const link = useHandOff('link');
  return (
    <FlowScreen title={t('approve.title')}>
      {link ? <Approval link={link} /> : <ScanAgain expect="link" error={t('approve.scanFirst')} />}
    </FlowScreen>
  );
}

function Approval({ link }: { link: ScannedCode<'link'> }) {
  const t = useT();
  const { c } = useTheme();
  const { state, send } = useSending();
  const [device, setDevice] = useState<Inspection | null>(null);
  // `inspect` turns its failures into a result, so this promise needs no `catch`. `void` keeps the
  // effect from returning the promise, which React would take for a cleanup function.
  useEffect(() => void inspect(link.linkId).then(setDevice), [link]);

  const spinner = <Spinner color={c.accent} />;
  if (!device) return spinner;
  // This check comes before the others, because it also narrows `device` to the case with a label,
  // which the confirmation below reads.
  if ('error' in device) return <ScanAgain expect="link" error={device.error} />;
  if (state.is === 'failed') return <ScanAgain expect="link" error={state.error} />;
  if (state.is === 'approving')
    return (
      <FlowCard icon="laptop" title={t('approve.approving')}>
        {spinner}
      </FlowCard>
    );
  if (state.is === 'sending')
    return (
      <FlowCard icon="laptop" title={t('approve.sending')}>
        <TransferBar
          progress={state.progress}
          before="transfer.encrypting"
          hint="transfer.keepOpen"
          uploading="transfer.parts"
        />
      </FlowCard>
    );
  if (state.is === 'done')
    return (
      <>
        <FlowCard
          icon="check"
          tone="success"
          title={t('approve.done')}
          body={t('approve.doneBody')}
        />
        <Button label={t('common.done')} onPress={leave} />
      </>
    );
  // Nothing has been approved up to here. The approval starts only with the press of the link
  // button, and a null or empty label is replaced by a general name.
  return (
    <>
      <FlowCard
        icon="laptop"
        title={t('approve.confirm', { name: device.label || t('approve.thisDevice') })}
        body={t('approve.confirmBody')}
      />
      <Note tone="warning">{t('approve.warning')}</Note>
      <Button
        label={t('approve.link')}
        icon="link"
        onPress={() => send((watch) => approveLinkAndSendHistory(link, watch))}
      />
      <Button label={t('common.cancel')} variant="secondary" onPress={leave} />
    </>
  );
}

/**
 * Uses the imported `t`, because a hook can't be called outside a component. Inside the
 * components, the `t` of the hook hides it.
 */
async function inspect(linkId: string): Promise<Inspection> {
  try {
    return { label: (await deviceLinkApi.inspect(linkId)).deviceLabel };
  } catch (error) {
    // Only status 404 counts as an expired code. Other errors, such as a lost connection, get
    // their usual text.
    const hasExpired = error instanceof DeviceLinkError && error.status === 404;
    return { error: hasExpired ? t('approve.expired') : friendlyError(error) };
  }
}

const leave = () => goBackOr('/devices');
