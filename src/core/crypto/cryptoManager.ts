import { getSodium, type Sodium } from '@/platform/crypto/sodium';
import { secureStorage } from '@/platform/storage/secureStorage';
import { decryptBlob, type EncryptedBlob, encryptBlob } from './blob';
import { KEY_LEN } from './bytes';
import { ControlMessageHandled } from './decryptionErrors';
import { generateSigningKeyPair, generateX25519KeyPair, type KeyPair } from './identityKeys';
import {
  isEnvelopeV3,
  type MessageContext,
  parseAnyEnvelope,
  type RecipientDevice,
  serializeEnvelope,
} from './messageEnvelope';
import { type SafetyNumberParty, safetyNumber } from './safetyNumber';
import { parseControlPlaintext } from './sessionControl';
import type { SessionManager } from './sessionManager';
import { decryptEnvelope, encryptEnvelope } from './staticEnvelope';

export interface SessionKeys {
  identity: KeyPair;
  signing: KeyPair;
}

/** Items in the secure storage, with the keys "halu.<user id>.<item>". */
const ITEMS = [
  'identity_sk',
  'identity_pk',
  'device_id',
  'signing_sk',
  'signing_pk',
  'ratchet_store_key',
] as const;

const NO_IDENTITY = '[Halu Crypto] Identity key not found on this device';
const NOT_READY = '[Halu Crypto] Secure sessions are not ready yet';

/** Stores the secrets of each account on this device, and encrypts for the rest of the app. */
export class CryptoManager {
  /**
   * By user id. These are promises, so that a message waits for an engine that is still starting.
   */
  readonly #sessions = new Map<string, Promise<SessionManager>>();

  async getOrCreateIdentity(userId: string): Promise<{ publicKey: string; created: boolean }> {
    const publicKey = await read(userId, 'identity_pk');
    if (publicKey && (await read(userId, 'identity_sk'))) return { publicKey, created: false };

    const identity = generateX25519KeyPair(await getSodium());
    await writePair(userId, 'identity', identity);
    // With another identity key, this is another device.
    await remove(userId, 'device_id');
    return { publicKey: identity.pub, created: true };
  }

  getIdentityPublicKey(userId: string): Promise<string | null> {
    return read(userId, 'identity_pk');
  }

  /** This device's identity key and signing key, in this order, as far as they exist. */
  async getPublicKeys(userId: string): Promise<string[]> {
    const keys = [await read(userId, 'identity_pk'), await read(userId, 'signing_pk')];
    return keys.filter((key) => key !== null);
  }

  getDeviceId(userId: string): Promise<string | null> {
    return read(userId, 'device_id');
  }

  setDeviceId(userId: string, deviceId: string): Promise<void> {
    return write(userId, 'device_id', deviceId);
  }

  /** Afterwards, nothing that was encrypted for this device can be read. */
  async clearIdentity(userId: string): Promise<void> {
    this.#sessions.delete(userId);
    for (const item of ITEMS) {
      // If one item can't be removed, remove the others anyway.
      await remove(userId, item).catch(() => {});
    }
  }

  async secretKey(userId: string): Promise<string> {
    const secretKey = await read(userId, 'identity_sk');
    if (!secretKey) throw new Error(NO_IDENTITY);
    return secretKey;
  }

  async getSessionKeys(userId: string): Promise<SessionKeys> {
    const priv = await this.secretKey(userId);
    const pub = await read(userId, 'identity_pk');
    if (!pub) throw new Error(NO_IDENTITY);
    return { identity: { pub, priv }, signing: await getOrCreateSigningKeys(userId) };
  }

  /** The key that encrypts the session store. A new key can't decrypt what was stored before. */
  async getSessionStoreKey(userId: string): Promise<{ key: Uint8Array; created: boolean }> {
    const sodium = await getSodium();
    const kept = await read(userId, 'ratchet_store_key');
    if (kept) return { key: sodium.from_base64(kept), created: false };

    const key = sodium.randombytes_buf(KEY_LEN);
    await write(userId, 'ratchet_store_key', sodium.to_base64(key));
    return { key, created: true };
  }

  /**
   * True if this account has had a database on this device, because the key is created after that.
   */
  async hasSessionStoreKey(userId: string): Promise<boolean> {
    return (await read(userId, 'ratchet_store_key')) !== null;
  }

  async withIdentitySecretKey<T>(
    userId: string,
    work: (sodium: Sodium, secretKey: string) => T | Promise<T>,
  ): Promise<T> {
    return work(await getSodium(), await this.secretKey(userId));
  }

  async computeSafetyNumber(mine: SafetyNumberParty, theirs: SafetyNumberParty): Promise<string> {
    return safetyNumber(await getSodium(), mine, theirs);
  }

  attachSessions(userId: string, sessions: Promise<SessionManager>): void {
    this.#sessions.set(userId, sessions);
    sessions.catch(() => {
      if (this.#sessions.get(userId) === sessions) this.#sessions.delete(userId);
    });
  }

  /** Detaches the sessions of all users if `userId` is missing. */
  detachSessions(userId?: string): void {
    if (userId) this.#sessions.delete(userId);
    else this.#sessions.clear();
  }

  async sessionsFor(userId: string): Promise<SessionManager | null> {
    return this.#sessions.get(userId)?.catch(() => null) ?? null;
  }

  async encryptMessage(
    userId: string,
    plaintext: string,
    context: MessageContext,
    recipients: RecipientDevice[],
  ): Promise<string> {
    const sessions = await this.sessionsFor(userId);
    if (!sessions) throw new Error(NOT_READY);
    return sessions.encrypt(context, plaintext, recipients);
  }

  /** Set `retry` if this message could not be read before. */
  async decryptMessage(
    userId: string,
    deviceId: string,
    envelopeText: string,
    context: MessageContext,
    senderPublicKey: string,
    options?: { retry?: boolean },
  ): Promise<string> {
    const sessions = await this.sessionsFor(userId);
    const plaintext =
      sessions?.deviceId === deviceId
        ? await sessions.decrypt(context, envelopeText, senderPublicKey, options)
        : await this.#decryptStatic(userId, deviceId, envelopeText, context, senderPublicKey);
    const control = parseControlPlaintext(plaintext);
    if (control) throw new ControlMessageHandled(control);
    return plaintext;
  }

  /** For sync between a person's own devices, which is read without a session. */
  encryptStaticEnvelope(
    userId: string,
    plaintext: string,
    context: MessageContext,
    recipients: RecipientDevice[],
  ): Promise<string> {
    return this.withIdentitySecretKey(userId, (sodium, secretKey) =>
      serializeEnvelope(encryptEnvelope(sodium, plaintext, context, secretKey, recipients)),
    );
  }

  async encryptFile(bytes: Uint8Array): Promise<EncryptedBlob> {
    return encryptBlob(await getSodium(), bytes);
  }

  async decryptFile(
    ciphertext: Uint8Array,
    key: string,
    nonce: string,
    hash?: string,
  ): Promise<Uint8Array> {
    return decryptBlob(await getSodium(), ciphertext, key, nonce, hash);
  }

  /** Base64 with "+", "/" and padding, as other programs write it. Our own keys are URL-safe. */
  async toBase64Standard(bytes: Uint8Array): Promise<string> {
    const sodium = await getSodium();
    return sodium.to_base64(bytes, sodium.base64_variants.ORIGINAL);
  }

  async fromBase64Standard(text: string): Promise<Uint8Array> {
    const sodium = await getSodium();
    return sodium.from_base64(text, sodium.base64_variants.ORIGINAL);
  }

  async #decryptStatic(
    userId: string,
    deviceId: string,
    envelopeText: string,
    context: MessageContext,
    senderPublicKey: string,
  ): Promise<string> {
    const envelope = parseAnyEnvelope(envelopeText);
    if (isEnvelopeV3(envelope)) throw new Error(NOT_READY);
    return this.withIdentitySecretKey(userId, (sodium, secretKey) =>
      decryptEnvelope(sodium, envelope, context, deviceId, secretKey, senderPublicKey),
    );
  }
}

export const cryptoManager = new CryptoManager();

async function getOrCreateSigningKeys(userId: string): Promise<KeyPair> {
  const pub = await read(userId, 'signing_pk');
  const priv = await read(userId, 'signing_sk');
  if (pub && priv) return { pub, priv };

  const signing = generateSigningKeyPair(await getSodium());
  await writePair(userId, 'signing', signing);
  return signing;
}

/**
 * Removes the old public key first and stores the new one last, so that the stored halves always
 * match.
 */
async function writePair(userId: string, name: 'identity' | 'signing', { pub, priv }: KeyPair) {
  await remove(userId, `${name}_pk`);
  await write(userId, `${name}_sk`, priv);
  await write(userId, `${name}_pk`, pub);
}

type Item = (typeof ITEMS)[number];

const keyOf = (userId: string, item: Item) => `halu.${userId}.${item}`;
const read = (userId: string, item: Item) => secureStorage.get(keyOf(userId, item));
const write = (userId: string, item: Item, value: string) =>
  secureStorage.set(keyOf(userId, item), value);
const remove = (userId: string, item: Item) => secureStorage.remove(keyOf(userId, item));
