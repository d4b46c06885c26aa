import { within } from './within';

type Step = () => unknown;

/** For all steps together: a server that does not answer keeps nobody signed in. */
const GOODBYE_LIMIT_MS = 3000;

const goodbyes = new Set<Step>();
const clearings = new Set<Step>();

/**
 * While the account can still reach the backend: ends a call, says goodbye. Steps begin in the order
 * in which they were registered and have a few seconds. Gives the function that removes the step.
 */
export const onSignOut = (step: Step): (() => void) => register(goodbyes, step);

/** When nothing of the account works any more: empties caches and stores. Waited for to the end. */
export const onSignedOut = (step: Step): (() => void) => register(clearings, step);

export const sayGoodbye = (): Promise<void> => within(GOODBYE_LIMIT_MS, runAll(goodbyes));
export const clearAccountData = (): Promise<void> => runAll(clearings);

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
