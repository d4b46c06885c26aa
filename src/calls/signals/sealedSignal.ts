import { fromUtf8, unb64, utf8, wipe } from '@/core/crypto/bytes';
import type { Sodium } from '@/platform/crypto/sodium';

export const SIGNAL_VERSION = 1;
const SIGNAL_TYPES = ['ringing', 'offer', 'answer', 'candidates', 'restart', 'bye'] as const;
const NONCE_LEN = 24;
const MAX_CIPHERTEXT_LENGTH = 200_000;

export type SignalType = (typeof SIGNAL_TYPES)[number];

/**
 * A signal as it is sent on a call's topic. Everybody there can see the sender and the recipient,
 * but only the recipient can read the content.
 */
export interface SealedSignal {
  v: number;
  call: string;
  from: string;
  to: string;
  /**
   * `n` is the nonce and `c` the ciphertext of a box between the identity keys of the two devices.
   */
  n: string;
  c: string;
}

export interface SignalMessage {
  /** Id of the sender's stay in the call. Within a stay, `seq` counts up. */
  sid: string;
  seq: number;
  type: SignalType;
  data: unknown;
}

/**
 * The encrypted part repeats the call and both devices, because all calls and both directions use
 * the same key.
 */
type SignalBody = Omit<SealedSignal, 'n' | 'c'> & SignalMessage;

interface Route {
  callId: string;
  fromDeviceId: string;
  toDeviceId: string;
}

interface Expectation {
  callId: string;
  myDeviceId: string;
  senderDeviceId: string;
  senderPublicKey: string;
}

export class SignalAuthError extends Error {
  override name = 'SignalAuthError';
}

export function sealSignal(
  sodium: Sodium,
  { callId, fromDeviceId, toDeviceId }: Route,
  { sid, seq, type, data = null }: SignalMessage,
  secretKey: string,
  recipientPublicKey: string,
): SealedSignal {
  const route = { v: SIGNAL_VERSION, call: callId, from: fromDeviceId, to: toDeviceId };
  const body: SignalBody = { ...route, sid, seq, type, data };
  const nonce = sodium.randombytes_buf(NONCE_LEN);
  const secret = unb64(sodium, secretKey);
  try {
    const recipient = unb64(sodium, recipientPublicKey);
    const box = sodium.crypto_box_easy(utf8(JSON.stringify(body)), nonce, recipient, secret);
    return { ...route, n: sodium.to_base64(nonce), c: sodium.to_base64(box) };
  } finally {
    wipe(secret);
  }
}

export function isSealedSignal(value: unknown): value is SealedSignal {
  const { v, call, from, to, n, c }: Partial<SealedSignal> = value ?? {};
  return (
    v === SIGNAL_VERSION &&
    [call, from, to, n].every((field) => typeof field === 'string') &&
    typeof c === 'string' &&
    c.length <= MAX_CIPHERTEXT_LENGTH
  );
}

export function openSignal(
  sodium: Sodium,
  signal: unknown,
  expected: Expectation,
  secretKey: string,
): SignalMessage {
  if (!isSealedSignal(signal)) throw new SignalAuthError('Malformed signal');
  if (signal.call !== expected.callId) throw new SignalAuthError('Signal belongs to another call');
  if (signal.to !== expected.myDeviceId)
    throw new SignalAuthError('Signal is addressed to another device');
  if (signal.from !== expected.senderDeviceId)
    throw new SignalAuthError('Unexpected sender device');

  const body = parseBody(openBox(sodium, signal, expected.senderPublicKey, secretKey));
  const { sid, seq, type, data } = body;
  const isBound = (['v', 'call', 'from', 'to'] as const).every((key) => body[key] === signal[key]);
  const isKnown = type !== undefined && SIGNAL_TYPES.includes(type);
  if (!isBound || !isKnown || typeof sid !== 'string' || typeof seq !== 'number')
    throw new SignalAuthError('Signal binding mismatch');
  return { type, data, sid, seq };
}

function openBox(sodium: Sodium, { c, n }: SealedSignal, senderKey: string, secretKey: string) {
  const secret = unb64(sodium, secretKey);
  try {
    const [box, nonce, sender] = [unb64(sodium, c), unb64(sodium, n), unb64(sodium, senderKey)];
    return fromUtf8(sodium.crypto_box_open_easy(box, nonce, sender, secret));
  } catch {
    throw new SignalAuthError('Signal failed authentication (wrong sender key or tampered)');
  } finally {
    wipe(secret);
  }
}

function parseBody(text: string): Partial<SignalBody> {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    throw new SignalAuthError('Malformed signal body');
  }
}
