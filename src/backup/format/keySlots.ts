/*
 * Locks one random backup key separately with each secret, so that either a passphrase or a
 * recovery key opens the same backup. To make a slot, a wrapping key is derived from the secret
 * and a new salt, and the backup key is encrypted with it. unlockBackupKey repeats that derivation
 * from the values stored in the slot and decrypts. Both directions share deriveWrappingKey and
 * slotAd; a change to either would leave existing slots unopenable. Slots read from a file pass
 * through parseSlot first.
 */
import { concat, isB64Key, KEY_LEN, utf8, wipe } from '@/core/crypto/bytes';
import { BACKUP_RECOVERY_LABEL, BACKUP_SLOT_LABEL } from '@/core/crypto/labels';
import { tx } from '@/i18n/phrases';
import type { Sodium } from '@/platform/crypto/sodium';
import { BackupError, damaged } from './backupError';

export const MIN_PASSPHRASE_LENGTH = 12;

/**
 * Stored in the slot, so a passphrase still opens old backups after the defaults for new ones
 * change.
 */
interface Limits {
  opslimit: number;
  memlimit: number;
}

type Derivation =
  | ({ type: 'passphrase'; kdf: 'argon2id13' } & Limits & { salt: string })
  | { type: 'recovery'; kdf: 'blake2b'; salt: string };

/** The key of a backup, encrypted with one of the person's secrets. Bytes are in base64url. */
export type BackupSlot = Derivation & { nonce: string; wrappedKey: string };
export type BackupMethod = BackupSlot['type'];
export type BackupSecret = { passphrase: string } | { recoverySecret: string };

const SALT_BYTES = 16;
const NONCE_BYTES = 24;
/**
 * A first filter for characters and length. It does not check how many bytes the text decodes to.
 */
const BASE64 = /^[\w-]{1,256}$/;

const REFUSALS = {
  passphrase: {
    missing: 'This backup has no passphrase. Use your recovery key.',
    wrong: 'Wrong passphrase.',
  },
  recovery: {
    missing: 'This backup has no recovery key. Use your passphrase.',
    wrong: 'Wrong recovery key for this backup.',
  },
};

export const generateBackupKey = (sodium: Sodium): Uint8Array => sodium.randombytes_buf(KEY_LEN);

/**
 * Limits for new slots must stay within the ranges of parseSlot, or the passphrase could not open
 * the backup it was chosen for.
 */
export const moderateLimits = (sodium: Sodium): Limits => ({
  opslimit: sodium.crypto_pwhash_OPSLIMIT_MODERATE,
  memlimit: sodium.crypto_pwhash_MEMLIMIT_MODERATE,
});

/** Returns what is wrong with a passphrase, or null if it can be used. */
export function validatePassphrase(passphrase: string): string | null {
  // Spreading counts code points, not UTF-16 units, so an emoji such as 😀 is one character. The
  // text is normalized as in passphraseKek, so what is judged here is what gets hashed.
  const characters = [...passphrase.normalize('NFKC')];
  if (characters.length < MIN_PASSPHRASE_LENGTH)
    return tx('Use at least {{n}} characters.', { n: MIN_PASSPHRASE_LENGTH });
  if (new Set(characters).size > 1) return null;
  return tx('Choose a passphrase that is not a single repeated character.');
}

export async function createPassphraseSlot(
  sodium: Sodium,
  backupKey: Uint8Array,
  userId: string,
  passphrase: string,
  limits = moderateLimits(sodium),
): Promise<BackupSlot> {
  // Checked first, so a refused passphrase does not cost a slow derivation.
  const problem = validatePassphrase(passphrase);
  if (problem) throw new BackupError(problem, 'input');
  const salt = newSalt(sodium);
  const derivation = { type: 'passphrase', kdf: 'argon2id13', ...limits, salt } as const;
  return wrap(sodium, backupKey, userId, derivation, passphrase);
}

/**
 * Doesn't check the secret. It expects the result of parseRecoveryKey, and unlocking needs that
 * same text.
 */
export function createRecoverySlot(
  sodium: Sodium,
  backupKey: Uint8Array,
  userId: string,
  recoverySecret: string,
): Promise<BackupSlot> {
  const derivation = { type: 'recovery', kdf: 'blake2b', salt: newSalt(sodium) } as const;
  return wrap(sodium, backupKey, userId, derivation, recoverySecret);
}

export async function unlockBackupKey(
  sodium: Sodium,
  { userId, slots }: { userId: string; slots: BackupSlot[] },
  secret: BackupSecret,
): Promise<Uint8Array> {
  const [type, text] =
    'passphrase' in secret
      ? (['passphrase', secret.passphrase] as const)
      : (['recovery', secret.recoverySecret] as const);
  // The first slot of the type decides. A second one of the same type is not tried.
  const slot = slots.find((one) => one.type === type);
  if (!slot) throw new BackupError(REFUSALS[type].missing, 'input');
  // Stays outside the "try", so that a malformed salt is reported as damage and not as a wrong
  // secret.
  const wrappingKey = await deriveWrappingKey(sodium, slot, text);
  try {
    const [wrapped, nonce] = [sodium.from_base64(slot.wrappedKey), sodium.from_base64(slot.nonce)];
    const data = slotAd(type, userId);
    // Throws if the secret, the slot type or the account differs from those used in wrap, since
    // the authentication tag then does not match.
    return sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(
      null,
      wrapped,
      data,
      nonce,
      wrappingKey,
    );
  } catch {
    throw new BackupError(REFUSALS[type].wrong, 'wrong-secret');
  } finally {
    wipe(wrappingKey);
  }
}

/** Returns null for an invalid slot. The limits keep a file from using all of a device's memory. */
export function parseSlot(entry: unknown): BackupSlot | null {
  const { type, kdf, opslimit, memlimit, salt, nonce, wrappedKey } = Object(entry);
  if (![salt, nonce, wrappedKey].every((text) => typeof text === 'string' && BASE64.test(text)))
    return null;
  if (type === 'recovery' && kdf === 'blake2b') return { type, kdf, salt, nonce, wrappedKey };
  if (type !== 'passphrase' || kdf !== 'argon2id13') return null;
  // The memory limit is in bytes, from 8 KiB to 1 GiB. A slot that asks for 2000000000 is refused
  // before any memory is reserved for it.
  if (!isWithin(opslimit, 1, 10) || !isWithin(memlimit, 8192, 2 ** 30)) return null;
  return { type, kdf, opslimit, memlimit, salt, nonce, wrappedKey };
}

/**
 * Both ends are included. NaN, fractions and numbers given as strings fail, which matters for
 * values from parsed JSON.
 */
export const isWithin = (value: unknown, least: number, most: number): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most;

async function wrap(
  sodium: Sodium,
  backupKey: Uint8Array,
  userId: string,
  derivation: Derivation,
  secret: string,
): Promise<BackupSlot> {
  const key = await deriveWrappingKey(sodium, derivation, secret);
  try {
    // The nonce is not secret but is needed for decryption, so it is stored in the slot beside the
    // wrapped key.
    const nonce = sodium.randombytes_buf(NONCE_BYTES);
    const data = slotAd(derivation.type, userId);
    const wrapped = sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(
      backupKey,
      data,
      null,
      nonce,
      key,
    );
    return { ...derivation, nonce: sodium.to_base64(nonce), wrappedKey: sodium.to_base64(wrapped) };
  } finally {
    wipe(key);
  }
}

/**
 * Being async, it turns an error from readSalt into a rejection and lets callers await the fast
 * and the slow derivation alike.
 */
async function deriveWrappingKey(sodium: Sodium, derivation: Derivation, secret: string) {
  const salt = readSalt(sodium, derivation.salt);
  return derivation.type === 'recovery'
    ? recoveryKek(sodium, secret, salt)
    : passphraseKek(sodium, secret, salt, derivation);
}

/** A recovery key has 300 random bits, so it needs no slow hash. */
const recoveryKek = (sodium: Sodium, secret: string, salt: Uint8Array) =>
  sodium.crypto_generichash(KEY_LEN, concat(utf8(BACKUP_RECOVERY_LABEL), salt), secret);

function passphraseKek(
  sodium: Sodium,
  typed: string,
  salt: Uint8Array,
  { opslimit, memlimit }: Limits,
) {
  // An é typed as one code point or as e plus an accent gives the same key. Without this, a
  // passphrase could fail on another device.
  const [passphrase, algorithm] = [typed.normalize('NFKC'), sodium.crypto_pwhash_ALG_ARGON2ID13];
  return sodium.crypto_pwhash_async(KEY_LEN, passphrase, salt, opslimit, memlimit, algorithm);
}

function readSalt(sodium: Sodium, text: string): Uint8Array {
  // Argon2id in libsodium takes exactly 16 bytes of salt, while BASE64 lets other lengths through.
  if (!isB64Key(sodium, text, SALT_BYTES)) throw damaged();
  return sodium.from_base64(text);
}

/**
 * A new salt for each slot gives different wrapping keys even if the same secret is used again.
 */
const newSalt = (sodium: Sodium) => sodium.to_base64(sodium.randombytes_buf(SALT_BYTES));

/**
 * Additional data for encryption. A wrapped key opens only in a slot of its type, in a file of its
 * account.
 */
const slotAd = (type: BackupMethod, userId: string) => `${BACKUP_SLOT_LABEL}${type}|${userId}`;
