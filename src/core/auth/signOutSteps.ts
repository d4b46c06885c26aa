import { within } from '../within';

type Step = () => unknown;

/**
 * Time limit for all steps together, so that a server that doesn't answer keeps nobody signed in.
 */
const GOODBYE_LIMIT_MS = 3000;

const goodbyes = new Set<Step>();
const clearings = new Set<Step>();
let signIn = new AbortController();

/**
 * Registers a step that runs at sign-out while the account can still reach the backend, for example
 * to end a call. Steps start in the order in which they were registered, and have a few seconds.
 * Returns a function that removes the step.
 */
export const onSignOut = (step: Step): (() => void) => register(goodbyes, step);

/**
 * Registers a step that runs after the account was signed out, for example to empty caches and
 * stores. Signing out waits until all of these steps have ended.
 */
export const onSignedOut = (step: Step): (() => void) => register(clearings, step);

/** A signal that aborts work which begins now, such as an upload, when the account signs out. */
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
