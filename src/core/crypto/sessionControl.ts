/**
 * Devices also write to each other without a person having written anything. Such a message is
 * known by how its text begins, so that not every message has to be parsed twice.
 */
const BEGINNING = '{"t":"_halu.session"';

/** Says nothing more than it does by arriving: a new session is there. */
export const sessionResetPlaintext = (): string =>
  JSON.stringify({ t: '_halu.session', op: 'reset' });

export function parseControlPlaintext(text: string): 'reset' | null {
  if (!text.startsWith(BEGINNING)) return null;
  try {
    const { t, op } = JSON.parse(text);
    return t === '_halu.session' && op === 'reset' ? op : null;
  } catch {
    // Begins like one but is none.
    return null;
  }
}
