import { useState } from 'react';
import type { TextKey } from '@/i18n/translate';
import { orTell } from './orTell';

/** Whether the work was done. If it was not, the person is told under the title `failure`. */
export type RunAction = (failure: TextKey, work: () => Promise<unknown>) => Promise<boolean>;

/** For a screen that shows that it is busy while any of its actions runs. */
export function useAction(): { isBusy: boolean; run: RunAction } {
  const [running, setRunning] = useState(0);
  const run: RunAction = async (failure, work) => {
    setRunning((count) => count + 1);
    const isDone = await orTell(failure, work());
    setRunning((count) => count - 1);
    return isDone;
  };
  return { isBusy: running > 0, run };
}
