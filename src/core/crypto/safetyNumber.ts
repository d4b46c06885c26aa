import type { Sodium } from '@/platform/crypto/sodium';
import { concat, utf8 } from './bytes';

const VERSION = Uint8Array.of(0, 1);

/** Many rounds make it costly to search for keys that share many digits with somebody else's. */
const ROUNDS = 5200;

export interface SafetyNumberParty {
  userId: string;
  /** Public keys of all the person's devices. */
  keys: string[];
}

/** If two people see the same 60 digits, nobody between them can read their messages. */
export function safetyNumber(
  sodium: Sodium,
  mine: SafetyNumberParty,
  theirs: SafetyNumberParty,
): string {
  const digits = [mine, theirs]
    .map(({ userId, keys }) => partyFingerprint(sodium, userId, keys))
    .sort()
    .join('');
  return (digits.match(/.{5}/g) ?? []).join(' ');
}

/** 30 digits that stand for one person's keys. */
export function partyFingerprint(sodium: Sodium, userId: string, keys: string[]): string {
  if (keys.length === 0) throw new Error('No identity keys to fingerprint');

  const allKeys = concat(...[...keys].sort().map((key) => sodium.from_base64(key)));
  const first = sodium.crypto_generichash(64, concat(VERSION, allKeys, utf8(userId)), null);
  const hashAndKeys = concat(first, allKeys);
  for (let round = 0; round < ROUNDS; round++) {
    hashAndKeys.set(sodium.crypto_generichash(64, hashAndKeys, null));
  }
  return [0, 5, 10, 15, 20, 25].map((at) => fiveDigits(hashAndKeys.subarray(at, at + 5))).join('');
}

/** Reads the five bytes as one number, which is too large for the bit operators. */
const fiveDigits = (bytes: Uint8Array): string =>
  String(bytes.reduce((value, byte) => value * 256 + byte, 0) % 100_000).padStart(5, '0');
