import { useRef, useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { TextKey } from '@/i18n/translate';
import { orTell } from './orTell';

/** Title of the dialog that shows an error, or a function that shows the reason elsewhere. */
type Failure = TextKey | ((reason: string) => void);

/** Returns whether the work succeeded. */
export type RunAction = (failure: Failure, work: () => Promise<unknown>) => Promise<boolean>;

/**
 * Runs the work that a press starts, and shows its errors. `runAlone` does nothing while other work
 * is running.
 */
export function useAction(): { isBusy: boolean; run: RunAction; runAlone: RunAction } {
  const [isBusy, setBusy] = useState(false);
  // A ref, because a second press can happen before the first one has changed the state.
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
