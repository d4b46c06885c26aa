import type { Answer } from '@schema';
import { isSignedIn, requireSession } from '@/core/auth/session';
import { callProcedure, supabase } from '@/core/backend';
import { KEY_LEN, unb64, wipe } from '@/core/crypto/bytes';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import { KeyedMutex } from '@/core/keyedMutex';
import { getSodium } from '@/platform/crypto/sodium';
import { secureStorage } from '@/platform/storage/secureStorage';
import type { Space } from '../../../model/space';
import { SpacesError } from '../../refusals';
import { openText, type SpaceCiphertext, type SpaceKeyEnvelope, sealText } from './sealedFormats';

export interface SpaceKey {
  version: number;
  bytes: Uint8Array;
}

type KeyState = Answer<'space_member_devices'>;

/** The most devices without a key that the server returns at once. */
const DEVICES_PER_ANSWER = 200;

interface Standing extends Pick<KeyState, 'keyVersion' | 'isOnlyMine'> {
  hasEnvelope: boolean;
}

interface Account {
  userId: string;
  /** The keys, by their name in the secure store. */
  keys: Map<string, Uint8Array>;
  lookups: Map<string, Promise<Uint8Array | null>>;
  /** The server's latest answer about the key of each space, by the space's id. */
  standings: Map<string, Standing>;
  onKey(spaceId: string): void;
}

/**
 * Keeps the keys of the signed-in person's private spaces, and shares them with other members'
 * devices.
 */
export class SpaceCryptoManager {
  #account: Account | null = null;
  readonly #turns = new KeyedMutex();

  /** `onKey` is called for each key that becomes available on this device. */
  setUser(userId: string | null, onKey: Account['onKey'] = () => {}): void {
    this.#account = userId
      ? { userId, onKey, keys: new Map(), lookups: new Map(), standings: new Map() }
      : null;
  }

  /**
   * Whether this device can share the space's current key. Having the key is not enough: a device
   * that was logged out and has signed in again has no envelope. It would react to each request for
   * the key with a request of its own, and so on forever.
   */
  canShare(spaceId: string): boolean {
    const account = this.#account;
    const standing = account?.standings.get(spaceId);
    if (!account || !standing?.hasEnvelope) return false;
    return account.keys.has(nameOf(account, spaceId, standing.keyVersion));
  }

  /** Whether a key version is older than the current one. Such keys are no longer shared. */
  isRetired(spaceId: string, version: number): boolean {
    return version < (this.#account?.standings.get(spaceId)?.keyVersion ?? 0);
  }

  /**
   * Returns the current key, and shares it with the devices that lack it. Creates it if nobody has.
   * Returns null if this device has not received the key yet. The devices that have it are then
   * asked to share it.
   */
  ensureKeys(spaceId: string): Promise<SpaceKey | null> {
    const account = this.#account;
    return this.#turns.run(spaceId, async () => {
      if (!account || account !== this.#account) return null;
      let state = await keyStateOf(account, spaceId);
      const version = state.keyVersion;
      if (!state.isMade) await makeKey(spaceId, state);
      // Look the key up even after creating one, because another device may have been faster.
      const bytes = await findKey(account, spaceId, version);
      if (!bytes) return null;

      if (!state.isMade) state = await keyStateOf(account, spaceId);
      while (account === this.#account && state.keyVersion === version) {
        const shared = await putEnvelopes(spaceId, state, bytes);
        if (shared === 0 || state.lacking.length < DEVICES_PER_ANSWER) break;
        state = await keyStateOf(account, spaceId);
      }
      return { version, bytes };
    });
  }

  /** Returns the key to encrypt new content with. Throws if this device has none. */
  async keyToSeal({ id, keyVersion: version = 1 }: Space): Promise<SpaceKey> {
    const bytes = await this.#getKey(id, version);
    const key = bytes ? { version, bytes } : await this.ensureKeys(id);
    if (key) return key;
    throw new SpacesError(
      this.#account?.standings.get(id)?.isOnlyMine
        ? '🔒 Only your other devices have this Space’s key. Open Halu on one of them. If they are lost, log them out under Linked devices: the Space then goes on without its older messages and files.'
        : '🔒 Waiting for another member to share this Space’s key with your device. Try again in a moment.',
    );
  }

  async seal({ bytes }: SpaceKey, text: string): Promise<SpaceCiphertext> {
    return sealText(await getSodium(), bytes, text);
  }

  /** Returns null if the text can't be decrypted. */
  async open(spaceId: string, version: number, sealed: SpaceCiphertext): Promise<string | null> {
    const sodium = await getSodium();
    const key = await this.#getKey(spaceId, version);
    return key && openText(sodium, key, sealed);
  }

  /** Simultaneous calls share one lookup, so that a page of messages sends only one request. */
  async #getKey(spaceId: string, version: number): Promise<Uint8Array | null> {
    const account = this.#account;
    if (!account) return null;
    const { keys, lookups } = account;
    const name = nameOf(account, spaceId, version);
    if (!keys.has(name) && !lookups.has(name)) {
      // While offline, treat the key as missing.
      const lookup = findKey(account, spaceId, version).catch(() => null);
      lookups.set(
        name,
        lookup.finally(() => lookups.delete(name)),
      );
    }
    await lookups.get(name);
    return keys.get(name) ?? null;
  }
}

export const spaceCrypto = new SpaceCryptoManager();

const nameOf = ({ userId }: Account, spaceId: string, version: number) =>
  `halu.${userId}.spacekey.${spaceId}.${version}`;

async function keyStateOf({ standings }: Account, spaceId: string): Promise<KeyState> {
  const { deviceId } = requireSession();
  const state = await callProcedure('space_member_devices', {
    p_space: spaceId,
    p_device: deviceId,
  });
  const { keyVersion, isOnlyMine, lacking } = state;
  const hasEnvelope = !lacking.some((device) => device.deviceId === deviceId);
  standings.set(spaceId, { keyVersion, isOnlyMine, hasEnvelope });
  return state;
}

/** Looks for a key in memory, in the secure store, and in this device's envelope on the server. */
async function findKey(account: Account, spaceId: string, version: number) {
  const name = nameOf(account, spaceId, version);
  const known = account.keys.get(name);
  if (known) return known;
  const sodium = await getSodium();
  // The envelope stays on the server, so a secure store that fails loses nothing.
  const kept = await secureStorage.get(name).catch(() => null);
  const key = kept ? sodium.from_base64(kept) : await openEnvelope(account, spaceId, version);
  if (!key || !isSignedIn(account.userId)) return null;

  account.keys.set(name, key);
  account.onKey(spaceId);
  if (!kept) await secureStorage.set(name, sodium.to_base64(key)).catch(() => {});
  return key;
}

async function openEnvelope({ userId }: Account, spaceId: string, version: number) {
  const { data } = await supabase
    .from('space_key_envelopes')
    .select('envelope')
    .match({ space_id: spaceId, key_version: version, device_id: requireSession().deviceId })
    .maybeSingle()
    .throwOnError();
  if (!data) return null;
  try {
    const publicKey = await cryptoManager.getIdentityPublicKey(userId);
    return await cryptoManager.withIdentitySecretKey(userId, (sodium, secretText) => {
      const secretKey = unb64(sodium, secretText, KEY_LEN);
      try {
        const box = unb64(sodium, Object(data.envelope).sealed);
        return sodium.crypto_box_seal_open(box, unb64(sodium, publicKey, KEY_LEN), secretKey);
      } finally {
        wipe(secretKey);
      }
    });
  } catch (error) {
    console.warn('[SpaceCrypto] could not unwrap the Space key', error);
    return null;
  }
}

/** Creates a key and offers it to the server, which accepts only the first key of each version. */
async function makeKey(spaceId: string, state: KeyState): Promise<void> {
  const key = (await getSodium()).randombytes_buf(KEY_LEN);
  try {
    await putEnvelopes(spaceId, state, key);
  } finally {
    wipe(key);
  }
}

/**
 * Encrypts the key for the devices that lack it, and returns their number. Devices whose identity
 * key has changed are skipped.
 */
async function putEnvelopes(spaceId: string, state: KeyState, key: Uint8Array): Promise<number> {
  if (state.lacking.length === 0) return 0;
  const sodium = await getSodium();
  const devices = await keyDirectory.withPinnedKeys(state.lacking);
  const envelopes = devices.flatMap(({ deviceId, publicKey }) => {
    try {
      const box = sodium.crypto_box_seal(key, unb64(sodium, publicKey, KEY_LEN));
      return {
        deviceId,
        envelope: { v: 1, sealed: sodium.to_base64(box) } satisfies SpaceKeyEnvelope,
      };
    } catch {
      // Skip invalid keys, so that they don't block the other devices.
      return [];
    }
  });
  if (envelopes.length === 0) return 0;
  await callProcedure('space_put_key_envelopes', {
    p_space: spaceId,
    p_key_version: state.keyVersion,
    p_is_new_key: !state.isMade,
    p_envelopes: envelopes,
  });
  return envelopes.length;
}
