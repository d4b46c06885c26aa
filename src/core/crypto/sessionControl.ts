/**
 * Devices also send each other messages that nobody has typed. All of these begin with the same
 * text, so that other messages don't have to be parsed twice.
 */
const BEGINNING = '{"t":"_halu.session"';

/** Needs no other content, because the message itself starts the new session. */
export const sessionResetPlaintext = (): string =>
  JSON.stringify({ t: '_halu.session', op: 'reset' });

export function parseControlPlaintext(text: string): 'reset' | null {
  if (!text.startsWith(BEGINNING)) return null;
  try {
    const { t, op } = JSON.parse(text);
    return t === '_halu.session' && op === 'reset' ? op : null;
  } catch {
    // The text begins like a control message, but is not valid JSON.
    return null;
  }
}
