import type { Sodium } from '@/platform/crypto/sodium';
import { concat, concatShared, KEY_LEN, readU32, u32, unb64, utf8, wipe } from './bytes';
import {
  DecryptionError,
  DuplicateMessageError,
  TooManySkippedMessagesError,
} from './decryptionErrors';
import { hkdfSha512, hmacSha512 } from './hkdf';
import { generateX25519KeyPair, type KeyPair } from './identityKeys';
import { MESSAGE_KEYS_INFO, RATCHET_INFO } from './labels';

/**
 * How many messages may be skipped at once. A message that is further ahead is refused, because
 * each skipped message costs time and memory.
 */
export const MAX_SKIP = 1000;
export const MAX_STORED_SKIPPED_KEYS = 1000;
export const SKIPPED_KEY_MAX_AGE_MS = 30 * 24 * 60 * 60_000;

/** A header holds the ratchet key, the length of the previous chain and the message number. */
export const HEADER_LEN = KEY_LEN + 4 + 4;

const MAX_OLD_KEYS = 50;
const NONCE_LEN = 24;
const RATCHET = utf8(RATCHET_INFO);
const MESSAGE_KEYS = utf8(MESSAGE_KEYS_INFO);

/** The chain key is hashed with one of these two bytes, as the double ratchet defines. */
const FOR_MESSAGE = Uint8Array.of(1);
const FOR_CHAIN = Uint8Array.of(2);

/** The short names are those of the double ratchet. Keys are in base64. */
export interface RatchetState {
  /** Root key. */
  rk: string;
  /** This device's ratchet key pair. */
  dhs: KeyPair;
  /** The other device's ratchet key. Null on the answering side until it has read a message. */
  dhr: string | null;
  /** Key of the sending chain. Null while this device can't send. */
  cks: string | null;
  /** Key of the receiving chain. */
  ckr: string | null;
  /**
   * `ns` and `nr` count the messages sent and received on the current chains, and `pn` counts those
   * sent on the previous one.
   */
  ns: number;
  nr: number;
  pn: number;
  /** Keys of skipped messages, which may still arrive. Oldest first. */
  skipped: SkippedKey[];
  /**
   * Earlier ratchet keys of the other device. Its messages with these keys were already read,
   * unless they are in `skipped`.
   */
  old?: string[];
}

interface SkippedKey {
  dh: string;
  n: number;
  mk: string;
  /** When the key was stored, in milliseconds. */
  t: number;
}

export interface RatchetHeader {
  /** Ratchet key of the sender. */
  dh: string;
  /** Length of the sender's previous chain. */
  pn: number;
  /** Number of the message in its chain. */
  n: number;
  /** The encoded header. */
  bytes: Uint8Array;
}

/** For the device that starts the session. It can send at once. */
export function initAlice(sodium: Sodium, sk: Uint8Array, remotePreKey: string): RatchetState {
  const dhs = generateX25519KeyPair(sodium);
  const { rk, chainKey } = stepRoot(sodium, sodium.to_base64(sk), dhs, remotePreKey);
  return {
    rk,
    dhs,
    dhr: remotePreKey,
    cks: chainKey,
    ckr: null,
    ns: 0,
    nr: 0,
    pn: 0,
    skipped: [],
  };
}

/** For the device that answers. It can send after it has read a message. */
export function initBob(sodium: Sodium, sk: Uint8Array, signedPreKey: KeyPair): RatchetState {
  return {
    rk: sodium.to_base64(sk),
    dhs: { pub: signedPreKey.pub, priv: signedPreKey.priv },
    dhr: null,
    cks: null,
    ckr: null,
    ns: 0,
    nr: 0,
    pn: 0,
    skipped: [],
  };
}

export const canSend = (state: RatchetState): boolean => state.cks !== null;

export const encodeHeader = (sodium: Sodium, dh: string, pn: number, n: number): Uint8Array =>
  concat(unb64(sodium, dh, KEY_LEN), u32(pn), u32(n));

export function decodeHeader(sodium: Sodium, bytes: Uint8Array): RatchetHeader {
  if (bytes.length !== HEADER_LEN) throw new DecryptionError('Malformed ratchet header');
  return {
    dh: sodium.to_base64(bytes.subarray(0, KEY_LEN)),
    pn: readU32(bytes, KEY_LEN),
    n: readU32(bytes, KEY_LEN + 4),
    bytes,
  };
}

export function ratchetEncrypt(
  sodium: Sodium,
  state: RatchetState,
  plaintext: Uint8Array,
  associatedData: Uint8Array[],
): { state: RatchetState; header: Uint8Array; ciphertext: Uint8Array } {
  if (state.cks === null) throw new Error('Session cannot send yet (no sending chain)');

  const header = encodeHeader(sodium, state.dhs.pub, state.pn, state.ns);
  const { messageKey, chainKey } = stepChain(sodium, unb64(sodium, state.cks, KEY_LEN));
  const next = { ...state, cks: toText(sodium, chainKey), ns: state.ns + 1 };
  const ciphertext = seal(sodium, messageKey, plaintext, messageData(associatedData, header));
  return { state: next, header, ciphertext };
}

export function ratchetDecrypt(
  sodium: Sodium,
  state: RatchetState,
  header: RatchetHeader,
  ciphertext: Uint8Array,
  associatedData: Uint8Array[],
  now = Date.now(),
): { state: RatchetState; plaintext: Uint8Array } {
  const { dh, pn, n } = header;
  const data = messageData(associatedData, header.bytes);
  const skipped = pruneSkipped(state.skipped, now);

  const late = skipped.find((key) => key.dh === dh && key.n === n);
  if (late) {
    const plaintext = open(sodium, unb64(sodium, late.mk, KEY_LEN), ciphertext, data);
    return { state: { ...state, skipped: skipped.filter((key) => key !== late) }, plaintext };
  }
  if (dh === state.dhr ? n < state.nr : state.old?.includes(dh)) throw new DuplicateMessageError();

  const turn = dh === state.dhr ? null : stepRoot(sodium, state.rk, state.dhs, dh);
  const nr = turn ? 0 : state.nr;
  if (turn) demandNear(state.nr, pn);
  demandNear(nr, n);
  let chainKey = unb64(sodium, turn ? turn.chainKey : state.ckr, KEY_LEN);
  for (let at = nr; at < n; at++) chainKey = nextChainKey(sodium, chainKey);
  const step = stepChain(sodium, chainKey);
  const ckr = toText(sodium, step.chainKey);
  const plaintext = open(sodium, step.messageKey, ciphertext, data);

  // Derive the keys of skipped messages only now, when the message is known to be genuine. A forged
  // one could otherwise make this device derive thousands of keys.
  let next: RatchetState = { ...state, skipped };
  if (turn) next = turnRatchet(sodium, skipMessageKeys(sodium, next, pn, now), dh, turn);
  return { state: { ...skipMessageKeys(sodium, next, n, now), ckr, nr: n + 1 }, plaintext };
}

/** Restarts both chains from the root key, because the other device has a new ratchet key. */
function turnRatchet(
  sodium: Sodium,
  state: RatchetState,
  dhr: string,
  receiving: RootStep,
): RatchetState {
  const dhs = generateX25519KeyPair(sodium);
  const sending = stepRoot(sodium, receiving.rk, dhs, dhr);
  const old = [...(state.old ?? []), ...(state.dhr === null ? [] : [state.dhr])];
  return {
    ...state,
    rk: sending.rk,
    dhs,
    dhr,
    cks: sending.chainKey,
    ckr: receiving.chainKey,
    ns: 0,
    nr: 0,
    pn: state.ns,
    old: old.slice(-MAX_OLD_KEYS),
  };
}

/** Stores the keys of the messages before number `until`, which may still arrive. */
function skipMessageKeys(
  sodium: Sodium,
  state: RatchetState,
  until: number,
  now: number,
): RatchetState {
  const { dhr, ckr, nr } = state;
  if (dhr === null || ckr === null || nr >= until) return state;

  const skipped = [...state.skipped];
  let chainKey = unb64(sodium, ckr, KEY_LEN);
  for (let n = nr; n < until; n++) {
    const step = stepChain(sodium, chainKey);
    skipped.push({ dh: dhr, n, mk: toText(sodium, step.messageKey), t: now });
    chainKey = step.chainKey;
  }
  return {
    ...state,
    ckr: toText(sodium, chainKey),
    nr: until,
    skipped: pruneSkipped(skipped, now),
  };
}

function demandNear(nr: number, n: number): void {
  if (nr + MAX_SKIP < n) throw new TooManySkippedMessagesError();
}

const pruneSkipped = (skipped: SkippedKey[], now: number): SkippedKey[] =>
  skipped.filter((key) => now - key.t <= SKIPPED_KEY_MAX_AGE_MS).slice(-MAX_STORED_SKIPPED_KEYS);

interface RootStep {
  rk: string;
  chainKey: string;
}

function stepRoot(sodium: Sodium, rk: string, own: KeyPair, remoteKey: string): RootStep {
  const shared = exchange(sodium, own, remoteKey);
  const rootKey = unb64(sodium, rk, KEY_LEN);
  const keys = hkdfSha512(sodium, rootKey, shared, RATCHET, 2 * KEY_LEN);
  wipe(shared);
  wipe(rootKey);
  return {
    rk: toText(sodium, keys.subarray(0, KEY_LEN)),
    chainKey: toText(sodium, keys.subarray(KEY_LEN)),
  };
}

function exchange(sodium: Sodium, own: KeyPair, remoteKey: string): Uint8Array {
  let secret: Uint8Array | undefined;
  try {
    secret = unb64(sodium, own.priv, KEY_LEN);
    return sodium.crypto_scalarmult(secret, unb64(sodium, remoteKey, KEY_LEN));
  } catch {
    throw new DecryptionError('Invalid ratchet public key');
  } finally {
    if (secret) wipe(secret);
  }
}

/** Wipes the given chain key, which can't be computed from the returned one. */
function stepChain(
  sodium: Sodium,
  chainKey: Uint8Array,
): { messageKey: Uint8Array; chainKey: Uint8Array } {
  const messageKey = firstKey(hmacSha512(sodium, chainKey, FOR_MESSAGE));
  return { messageKey, chainKey: nextChainKey(sodium, chainKey) };
}

function nextChainKey(sodium: Sodium, chainKey: Uint8Array): Uint8Array {
  const next = firstKey(hmacSha512(sodium, chainKey, FOR_CHAIN));
  wipe(chainKey);
  return next;
}

function seal(
  sodium: Sodium,
  messageKey: Uint8Array,
  plaintext: Uint8Array,
  data: Uint8Array[],
): Uint8Array {
  const { key, nonce } = cipherKeys(sodium, messageKey);
  try {
    return sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(
      plaintext,
      concatShared(...data),
      null,
      nonce,
      key,
    );
  } finally {
    wipe(key);
  }
}

function open(
  sodium: Sodium,
  messageKey: Uint8Array,
  ciphertext: Uint8Array,
  data: Uint8Array[],
): Uint8Array {
  const { key, nonce } = cipherKeys(sodium, messageKey);
  try {
    return sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(
      null,
      ciphertext,
      concatShared(...data),
      nonce,
      key,
    );
  } catch {
    throw new DecryptionError();
  } finally {
    wipe(key);
  }
}

/** Each message key is used once, so the nonce doesn't have to be random. */
function cipherKeys(
  sodium: Sodium,
  messageKey: Uint8Array,
): { key: Uint8Array; nonce: Uint8Array } {
  const keys = hkdfSha512(sodium, null, messageKey, MESSAGE_KEYS, KEY_LEN + NONCE_LEN);
  wipe(messageKey);
  const nonce = keys.slice(KEY_LEN);
  return { key: firstKey(keys), nonce };
}

/** Returns a copy, because views of small arrays are slow, and wipes the input. */
function firstKey(secret: Uint8Array): Uint8Array {
  const key = secret.slice(0, KEY_LEN);
  wipe(secret);
  return key;
}

/** The associated data of a message, in parts. */
function messageData(associatedData: Uint8Array[], header: Uint8Array): Uint8Array[] {
  const length = associatedData.reduce((sum, part) => sum + part.length, 0);
  return [u32(length), ...associatedData, header];
}

/** Encodes a secret for the state, and wipes its bytes. */
function toText(sodium: Sodium, secret: Uint8Array): string {
  const text = sodium.to_base64(secret);
  wipe(secret);
  return text;
}
