import { within } from '../within';

type Step = () => unknown;

/** For all steps together: a server that does not answer keeps nobody signed in. */
const GOODBYE_LIMIT_MS = 3000;

const goodbyes = new Set<Step>();
const clearings = new Set<Step>();
let signIn = new AbortController();

/**
 * While the account can still reach the backend: ends a call, says goodbye. Steps begin in the order
 * in which they were registered and have a few seconds. Gives the function that removes the step.
 */
export const onSignOut = (step: Step): (() => void) => register(goodbyes, step);

/** When nothing of the account works any more: empties caches and stores. Waited for to the end. */
export const onSignedOut = (step: Step): (() => void) => register(clearings, step);

/** Breaks off what is begun now, such as an upload, when the account signs out. */
export const untilSignOut = (): AbortSignal => signIn.signal;

export const sayGoodbye = (): Promise<void> => within(GOODBYE_LIMIT_MS, runAll(goodbyes));

export function clearAccountData(): Promise<void> {
  signIn.abort();
  signIn = new AbortController();
  return runAll(clearings);
}

function register(steps: Set<Step>, step: Step): () => void {
  steps.add(step);
  return () => steps.delete(step);
}

async function runAll(steps: Set<Step>): Promise<void> {
  await Promise.all(
    [...steps].map(async (step) => {
      try {
        await step();
      } catch (error) {
        console.warn('[SignOut] step failed:', error);
      }
    }),
  );
}
