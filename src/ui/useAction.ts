import { useRef, useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { TextKey } from '@/i18n/translate';
import { orTell } from './orTell';

/** The title under which the person is told, or another way to show the reason. */
type Failure = TextKey | ((reason: string) => void);

/** Whether the work was done. */
export type RunAction = (failure: Failure, work: () => Promise<unknown>) => Promise<boolean>;

/** For what a press sets off. With `runAlone`, a press does nothing while other work runs. */
export function useAction(): { isBusy: boolean; run: RunAction; runAlone: RunAction } {
  const [isBusy, setBusy] = useState(false);
  // Two presses can come before the first is drawn.
  const running = useRef(0);

  const run: RunAction = async (failure, work) => {
    running.current += 1;
    setBusy(true);
    const isDone = await attempt(failure, work());
    running.current -= 1;
    setBusy(running.current > 0);
    return isDone;
  };
  const runAlone: RunAction = async (failure, work) => running.current === 0 && run(failure, work);
  return { isBusy, run, runAlone };
}

async function attempt(failure: Failure, work: Promise<unknown>): Promise<boolean> {
  if (typeof failure === 'string') return orTell(failure, work);
  try {
    await work;
    return true;
  } catch (error) {
    failure(friendlyError(error));
    return false;
  }
}
