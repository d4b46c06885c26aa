/*
 * Creates recovery keys and reads typed ones back, where a key is 60 Base32 characters of secret
 * followed by 4 check characters. A new key is encoded from random bytes, given its check
 * characters and split into groups. A typed one is normalised first, then tested for characters,
 * length and checksum in that order. Both directions use the same checksum, so changing it would
 * make existing keys fail as typos.
 */
import { wipe } from '@/core/crypto/bytes';
import { RECOVERY_CHECK_LABEL } from '@/core/crypto/labels';
import { tx } from '@/i18n/phrases';
import type { Sodium } from '@/platform/crypto/sodium';

export const RECOVERY_DATA_CHARS = 60;
export const RECOVERY_CHECK_CHARS = 4;
export const RECOVERY_KEY_CHARS = RECOVERY_DATA_CHARS + RECOVERY_CHECK_CHARS;

/** Crockford's Base32 alphabet, without letters that look like digits. */
const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const SYMBOL_BITS = 5;

/** An error whose message is shown to the person. */
export class RecoveryKeyError extends Error {
  override name = 'RecoveryKeyError';
  readonly reason: 'characters' | 'length' | 'checksum';

  constructor(message: string, reason: RecoveryKeyError['reason']) {
    super(message);
    this.reason = reason;
  }
}

/** Returns a new key in the form in which it is shown. */
export function generateRecoveryKey(sodium: Sodium): string {
  // 60 characters of 5 bits need 300 bits, or 37.5 bytes, so 38 are drawn and the last 4 bits stay
  // unused.
  const bytes = sodium.randombytes_buf(Math.ceil((RECOVERY_DATA_CHARS * SYMBOL_BITS) / 8));
  const data = toBase32(bytes, RECOVERY_DATA_CHARS);
  wipe(bytes);
  return formatRecoveryKey(data + checksum(sodium, data));
}

/** Returns the secret in a key that a person has typed. */
export function parseRecoveryKey(sodium: Sodium, text: string): string {
  const key = normalizeRecoveryKeyInput(text);
  if ([...key].some((character) => !ALPHABET.includes(character)))
    throw new RecoveryKeyError(
      'The recovery key contains characters that are not part of a key.',
      'characters',
    );
  if (key.length !== RECOVERY_KEY_CHARS) {
    const lengths = { needed: RECOVERY_KEY_CHARS, given: key.length };
    const message = tx('A recovery key has {{needed}} characters; you entered {{given}}.', lengths);
    throw new RecoveryKeyError(message, 'length');
  }
  const data = key.slice(0, RECOVERY_DATA_CHARS);
  if (key === data + checksum(sodium, data)) return data;
  throw new RecoveryKeyError(
    'This recovery key has a typo. Check each group of four characters.',
    'checksum',
  );
}

/**
 * Upper case comes first, because the replacements below only match capitals: "o1-l" becomes
 * "O1-L", then "O1L" and finally "011".
 */
const normalizeRecoveryKeyInput = (text: string) =>
  text
    .toUpperCase()
    .replace(/[\s_.-]/g, '')
    .replaceAll('O', '0')
    .replace(/[IL]/g, '1');

/**
 * The lookahead prevents a hyphen at the end: 64 characters become 16 groups with 15 hyphens, 79
 * characters in all.
 */
const formatRecoveryKey = (key: string) => key.replace(/.{4}(?=.)/g, '$&-');

/**
 * Keeps only the first 20 bits of the hash, so about one in a million random typos goes unnoticed.
 */
const checksum = (sodium: Sodium, data: string) =>
  toBase32(sodium.crypto_generichash(32, RECOVERY_CHECK_LABEL + data, null), RECOVERY_CHECK_CHARS);

/** Encodes the most significant bits first. */
function toBase32(bytes: Uint8Array, count: number): string {
  const bits = Array.from(bytes, (byte) => byte.toString(2).padStart(8, '0')).join('');
  const symbolAt = (index: number) =>
    ALPHABET[Number.parseInt(bits.slice(index * SYMBOL_BITS, (index + 1) * SYMBOL_BITS), 2)];
  return Array.from({ length: count }, (_, index) => symbolAt(index)).join('');
}
