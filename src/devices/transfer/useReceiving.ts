/*
 * Runs a `TransferReceiver` while the screen is mounted and turns its progress into a state to
 * display. An effect starts `run` for the current receiver and stops that receiver on cleanup, so
 * putting a new receiver into the state is what begins a new transfer.
 */
import { useEffect, useState } from 'react';
import { friendlyError } from '@/core/backend';
import { t } from '@/i18n/translate';
import { useKeepAwake } from '@/platform/system/keepAwake';
import { expectHistory } from '../incomingStore';
import { type TransferProgress, WAITING } from '../transport/transferProgress';
import { TransferReceiver } from './transferReceiver';

type ReceivingState =
  | { is: 'preparing' }
  | { is: 'waiting'; qr: string }
  | { is: 'receiving'; progress: TransferProgress }
  | { is: 'done'; rows: number }
  | { is: 'failed'; error: string };

/** Receives a transfer while the screen is open. A pending transfer resumes the next time. */
export function useReceiving() {
  const [state, setState] = useState<ReceivingState>({ is: 'preparing' });
  // The function form creates one receiver on the first render. Without it, each render would
  // construct another one and read the session again.
  const [receiver, setReceiver] = useState(() => new TransferReceiver());

  useKeepAwake(state.is !== 'done' && state.is !== 'failed');
  useEffect(expectHistory, []);
  useEffect(() => {
    void run(receiver, setState);
    return () => receiver.stop();
  }, [receiver]);

  async function startOver() {
    setState({ is: 'preparing' });
    // Must finish before the next receiver exists. Otherwise it could delete the pending transfer
    // that the new receiver has just stored. It also stops the old receiver, whose late errors
    // then no longer reach the screen.
    await receiver.abort();
    setReceiver(new TransferReceiver());
  }

  return { state, retry: () => run(receiver, setState), startOver };
}

async function run(receiver: TransferReceiver, setState: (state: ReceivingState) => void) {
  // Another receiver may have replaced this one.
  const show = (state: ReceivingState) => receiver.isStopped || setState(state);
  try {
    show({ is: 'preparing' });
    const { qr, resumed } = await receiver.prepare();
    show(resumed ? { is: 'receiving', progress: WAITING } : { is: 'waiting', qr });
    const rows = await receiver.receive((progress) => {
      // Each poll reports `waiting` until the old phone has approved. Showing that would replace
      // the QR code before it is scanned.
      if (progress.phase !== 'waiting') show({ is: 'receiving', progress });
    });
    show({ is: 'done', rows });
  } catch (error) {
    show({ is: 'failed', error: friendlyError(error, t('transfer.somethingWrong')) });
  }
}
