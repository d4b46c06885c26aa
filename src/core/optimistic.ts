import { onSignedOut } from './auth/signOutSteps';

interface Choice<Value> {
  /** Identifies the thing that the choice is about. */
  key: string;
  shown: Value;
  wanted: Value;
  /** May be called with the value that is already shown. */
  show(value: Value): void;
  /** May return the value that the backend has stored. */
  send(): Promise<Value> | Promise<void>;
}

/** Pending choices of this account, by key. */
let queues = new Map<string, { taken: unknown; last: Promise<unknown> }>();
onSignedOut(() => {
  queues = new Map();
});

/**
 * Shows a choice at once, and sends it. Choices about one thing are sent in their order. After the
 * last one, shows the value that the backend has accepted last, even if it has refused others.
 * Throws if this choice is refused.
 */
export async function optimistic<Value>({ key, shown, wanted, show, send }: Choice<Value>) {
  const ofAccount = queues;
  const queue = ofAccount.get(key) ?? { taken: shown, last: Promise.resolve() };
  ofAccount.set(key, queue);
  show(wanted);
  const sendInTurn = () => {
    // Otherwise, the choice would be sent for the next account.
    if (queues !== ofAccount) throw new Error('Not signed in');
    return send();
  };
  const sending = queue.last.then<unknown, unknown>(sendInTurn, sendInTurn);
  queue.last = sending;
  try {
    queue.taken = (await sending) ?? wanted;
  } finally {
    if (queue.last === sending) {
      ofAccount.delete(key);
      show(queue.taken as Value);
    }
  }
}
