import { onSignedOut } from './auth/signOutSteps';

interface Choice<Value> {
  /** Names the thing that is chosen about. */
  key: string;
  shown: Value;
  wanted: Value;
  /** May be called with what is shown already. */
  show(value: Value): void;
  /** May give what the backend has made of it. */
  send(): Promise<Value> | Promise<void>;
}

/** By key, while choices of this account are on their way. */
let lines = new Map<string, { taken: unknown; last: Promise<unknown> }>();
onSignedOut(() => {
  lines = new Map();
});

/**
 * Shows a choice at once. Choices about one thing are sent in their order; after the last, what the
 * backend has taken is shown, whichever of them it has refused. A refusal is thrown.
 */
export async function optimistic<Value>({ key, shown, wanted, show, send }: Choice<Value>) {
  const ofAccount = lines;
  const line = ofAccount.get(key) ?? { taken: shown, last: Promise.resolve() };
  ofAccount.set(key, line);
  show(wanted);
  const sendInTurn = () => {
    // It would go out in the name of the next account.
    if (lines !== ofAccount) throw new Error('Not signed in');
    return send();
  };
  const sending = line.last.then<unknown, unknown>(sendInTurn, sendInTurn);
  line.last = sending;
  try {
    line.taken = (await sending) ?? wanted;
  } finally {
    if (line.last === sending) {
      ofAccount.delete(key);
      show(line.taken as Value);
    }
  }
}
