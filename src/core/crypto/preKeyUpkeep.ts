import { isServerTimeKnown, serverNow } from '@/core/serverClock';
import type { SqliteRatchetStore, StoreWrite } from '@/core/storage/sealedSessionStore';
import type { Sodium } from '@/platform/crypto/sodium';
import { type KeyPair, signIdentityKey, verifyIdentityBinding } from './identityKeys';
import type { PreKeyServer, PreKeyStatus, PublishedKeys, PublishedPreKey } from './preKeyServer';
import {
  generateOneTimePreKeys,
  generateSignedPreKey,
  MAX_PREKEY_ID,
  type OneTimePreKeyRecord,
  type SignedPreKeyRecord,
  verifySignedPreKey,
} from './preKeys';

const DAY_MS = 24 * 60 * 60_000;
export const SIGNED_PREKEY_ROTATE_MS = 7 * DAY_MS;
/** Replaced signed prekeys are kept this long, because late messages may still need them. */
export const SIGNED_PREKEY_RETAIN_MS = 30 * DAY_MS;
export const ONE_TIME_PREKEY_TARGET = 100;
export const ONE_TIME_PREKEY_LOW_WATER = 25;
export const ONE_TIME_PREKEY_MAX_LOCAL = 500;

/**
 * The first ids are random numbers up to this one, so that they reveal nothing about the device's
 * past.
 */
const FIRST_IDS = 0xffffff;

interface PreKeyState {
  nextSpkId: number;
  nextOpkId: number;
  currentSpkId: number | null;
  /** Replaced signed prekeys, and when each was replaced. */
  retired: { id: number; at: number }[];
  /** The signing key that this device published last. */
  signingPublished: string | null;
}

export interface PreKeyUpkeepOptions {
  sodium: Sodium;
  /** This device. */
  local: { deviceId: string; identity: KeyPair; signing: KeyPair };
  store: Pick<SqliteRatchetStore, 'get' | 'keys' | 'write' | 'purge'>;
  server: Omit<PreKeyServer, 'claimBundles'>;
  now?: () => number;
}

/** Keeps prekeys published, with which others can start a session while this device is offline. */
export class PreKeyUpkeep {
  readonly #options: PreKeyUpkeepOptions;
  #refreshing: Promise<PreKeyStatus> | null = null;
  /** One-time prekeys that are stored, but perhaps not published. */
  #unpublished: OneTimePreKeyRecord[] = [];

  constructor(options: PreKeyUpkeepOptions) {
    this.#options = options;
  }

  /** Calls during a refresh share its result. */
  refreshPreKeys(): Promise<PreKeyStatus> {
    this.#refreshing ??= this.#refresh().finally(() => {
      this.#refreshing = null;
    });
    return this.#refreshing;
  }

  async #refresh(): Promise<PreKeyStatus> {
    const { sodium, local, store, server, now = serverNow } = this.#options;
    const state = await this.#readState();
    const published = await server.preKeyStatus(local.deviceId);
    const { oneTime, signedPreKeyId } = published;
    const status = { oneTime, signedPreKeyId };
    if (await this.#publishSigningKey(state, published)) status.oneTime = 0;
    // Read the clock after the request, because the response sets the server's time.
    const at = now();
    const writes: StoreWrite[] = [];

    const current = await this.#currentSignedPreKey(state);
    let signedPreKey = current;
    // Also replace a prekey with a time far in the future, which comes from a clock that was ahead.
    if (!signedPreKey || Math.abs(at - signedPreKey.createdAt) > SIGNED_PREKEY_ROTATE_MS) {
      signedPreKey = generateSignedPreKey(sodium, state.nextSpkId, local.signing.priv, at);
      writes.push({ ns: 'spk', key: String(signedPreKey.id), value: signedPreKey });
      if (state.currentSpkId !== null) state.retired.push({ id: state.currentSpkId, at });
      state.currentSpkId = signedPreKey.id;
      state.nextSpkId = idAfter(signedPreKey.id);
    }

    // Retries upload the same keys. With new ones each time, the store would drop older keys that
    // others have claimed.
    let oneTimePreKeys = this.#unpublished;
    if (status.oneTime >= ONE_TIME_PREKEY_LOW_WATER) oneTimePreKeys = [];
    else if (oneTimePreKeys.length === 0) {
      const missing = ONE_TIME_PREKEY_TARGET - status.oneTime;
      oneTimePreKeys = generateOneTimePreKeys(sodium, state.nextOpkId, missing, at);
      for (const preKey of oneTimePreKeys)
        writes.push({ ns: 'opk', key: String(preKey.id), value: preKey });
      state.nextOpkId = idAfter(state.nextOpkId + missing);
    }

    // Store the keys before publishing them. Messages for a published key that this device doesn't
    // have would be unreadable.
    if (writes.length > 0) await store.write([...writes, stateWrite(state)]);
    this.#unpublished = oneTimePreKeys;

    const isPublished =
      signedPreKey.id === signedPreKeyId &&
      isUnchanged(published.signedPreKey, signedPreKey.pub) &&
      isUnchanged(published.signedPreKeySignature, signedPreKey.signature);
    if (!isPublished || oneTimePreKeys.length > 0) {
      status.oneTime = await server.uploadPreKeys(
        local.deviceId,
        isPublished ? null : { ...publicHalf(signedPreKey), signature: signedPreKey.signature },
        oneTimePreKeys.map(publicHalf),
      );
      status.signedPreKeyId = signedPreKey.id;
      this.#unpublished = [];
    }

    if (!isServerTimeKnown()) return status;
    await this.#cleanupPreKeys(state, at);
    await store.purge(at);
    return status;
  }

  async #readState(): Promise<PreKeyState> {
    const { sodium, store } = this.#options;
    const state = await store.get<PreKeyState>('meta', 'prekeys');
    return (
      state ?? {
        nextSpkId: 1 + sodium.randombytes_uniform(FIRST_IDS),
        nextOpkId: 1 + sodium.randombytes_uniform(FIRST_IDS),
        currentSpkId: null,
        retired: [],
        signingPublished: null,
      }
    );
  }

  /**
   * Publishes the signing key unless the backend has it, and returns whether it did. Somebody with
   * this device's sign-in may have replaced the key. The backend then deletes all unclaimed
   * one-time prekeys, because this device may have lost them.
   */
  async #publishSigningKey(state: PreKeyState, published: PublishedKeys): Promise<boolean> {
    const { sodium, local, store, server } = this.#options;
    const { identity, signing } = local;
    const binding = signIdentityKey(sodium, identity.pub, signing.priv);
    if (
      state.signingPublished === signing.pub &&
      isUnchanged(published.signingKey, signing.pub) &&
      isUnchanged(published.identitySignature, binding)
    )
      return false;
    if (!verifyIdentityBinding(sodium, identity.pub, signing.pub, binding))
      throw new Error('Signing key self-check failed');
    await server.publishSigningKey(local.deviceId, signing.pub, binding);
    state.signingPublished = signing.pub;
    await store.write([stateWrite(state)]);
    return true;
  }

  /**
   * Returns null if the prekey was signed by an earlier signing key, because all devices would
   * refuse it.
   */
  async #currentSignedPreKey({ currentSpkId }: PreKeyState): Promise<SignedPreKeyRecord | null> {
    const { sodium, local, store } = this.#options;
    if (currentSpkId === null) return null;
    const preKey = await store.get<SignedPreKeyRecord>('spk', String(currentSpkId));
    if (!preKey) return null;
    const { id, pub, signature } = preKey;
    return verifySignedPreKey(sodium, local.signing.pub, id, pub, signature) ? preKey : null;
  }

  async #cleanupPreKeys(state: PreKeyState, at: number): Promise<void> {
    const { store } = this.#options;
    const isOver = ({ at: retiredAt }: { at: number }) => at - retiredAt > SIGNED_PREKEY_RETAIN_MS;
    // After all keys were renewed, the state no longer lists the earlier signed prekeys.
    const named = new Set([state.currentSpkId, ...state.retired.map(({ id }) => id)]);
    const unnamed = (await store.keys('spk')).map(Number).filter((id) => !named.has(id));
    const retired = [...state.retired, ...unnamed.map((id) => ({ id, at }))];
    const oneTimeIds = (await store.keys('opk')).map(Number).sort((a, b) => a - b);
    const deletions = [
      ...retired.filter(isOver).map(({ id }) => ({ ns: 'spk', key: String(id) })),
      ...oneTimeIds
        .slice(0, -ONE_TIME_PREKEY_MAX_LOCAL)
        .map((id) => ({ ns: 'opk', key: String(id) })),
    ];
    if (deletions.length + unnamed.length === 0) return;
    await store.write([
      ...deletions.map((entry) => ({ ...entry, value: null })),
      stateWrite({ ...state, retired: retired.filter((entry) => !isOver(entry)) }),
    ]);
  }
}

const isUnchanged = (published: string | null | undefined, own: string): boolean =>
  published === undefined || published === own;

const idAfter = (id: number) => (id % (MAX_PREKEY_ID - 1)) + 1;

const stateWrite = (state: PreKeyState): StoreWrite => ({
  ns: 'meta',
  key: 'prekeys',
  value: state,
});

const publicHalf = ({ id, pub }: OneTimePreKeyRecord): PublishedPreKey => ({ id, publicKey: pub });
