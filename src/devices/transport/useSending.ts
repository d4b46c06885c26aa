/*
 * Runs one piece of sending work for a screen and turns its course into a state to render, from
 * approving through sending to done or failed. The work gets a cancel flag, which unmounting sets
 * through the ref, and a callback whose first report ends the approving state.
 */
import { useEffect, useRef, useState } from 'react';
import { friendlyError } from '@/core/backend';
import { useKeepAwake } from '@/platform/system/keepAwake';
import type { Sent } from '../approval';
import type { CancelFlag, TransferProgress, TransferWatch } from './transferProgress';

export type SendingState =
  | { is: 'idle' | 'approving' }
  | ({ is: 'done' } & Sent)
  | { is: 'sending'; progress: TransferProgress }
  | { is: 'failed'; error: string };

/** For a screen that approves a code and sends history. Leaving it ends the upload. */
export function useSending() {
  const [state, setState] = useState<SendingState>({ is: 'idle' });
  const running = useRef<CancelFlag | null>(null);
  useKeepAwake(state.is === 'approving' || state.is === 'sending');
  useEffect(
    () => () => {
      if (running.current) running.current.cancelled = true;
    },
    [],
  );

  function send(work: (watch: TransferWatch) => Promise<Sent>) {
    // A quick second tap stops here. The state could not guard this, because it changes only with
    // the next render.
    if (running.current) return;
    const cancel = { cancelled: false };
    running.current = cancel;
    setState({ is: 'approving' });
    work({ cancel, onProgress: (progress) => setState({ is: 'sending', progress }) }).then(
      (sent) => setState({ is: 'done', ...sent }),
      (error) => setState({ is: 'failed', error: friendlyError(error) }),
    );
  }

  return { state, send };
}
