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

/** By key, while choices are on their way. */
const lines = new Map<string, { taken: unknown; last: Promise<unknown> }>();

/**
 * Shows a choice at once. Choices about one thing are sent in their order; after the last, what the
 * backend has taken is shown, whichever of them it has refused. A refusal is thrown.
 */
export async function optimistic<Value>({ key, shown, wanted, show, send }: Choice<Value>) {
  const line = lines.get(key) ?? { taken: shown, last: Promise.resolve() };
  lines.set(key, line);
  show(wanted);
  const sending = line.last.then<unknown, unknown>(send, send);
  line.last = sending;
  try {
    line.taken = (await sending) ?? wanted;
  } finally {
    if (line.last === sending) {
      lines.delete(key);
      show(line.taken as Value);
    }
  }
}
