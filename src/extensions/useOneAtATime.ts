import { useRef, useState } from 'react';
import { friendlyError } from '@/core/backend';

/** For what a press sets off: a second press does nothing until it has ended. */
export function useOneAtATime(onFailure: (text: string) => void) {
  const [isBusy, setBusy] = useState(false);
  // Two presses can come before the first is drawn.
  const isRunning = useRef(false);

  async function run(work: () => Promise<unknown>): Promise<void> {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    await work().catch((error) => onFailure(friendlyError(error)));
    isRunning.current = false;
    setBusy(false);
  }

  return { isBusy, run };
}
