import { KeyedMutex } from '@/core/keyedMutex';
import { serverNow } from '@/core/serverClock';
import { slices } from '@/core/slices';
import type { SqliteRatchetStore, StoreWrite } from '@/core/storage/sealedSessionStore';
import type { Sodium } from '@/platform/crypto/sodium';
import { wipe } from './bytes';
import {
  InvalidBundleError,
  isSessionBroken,
  NoReachableDevicesError,
  NotAddressedToDeviceError,
  OwnMessageUnavailableError,
} from './decryptionErrors';
import { canSend } from './doubleRatchet';
import type { KeyPair } from './identityKeys';
import { parseSlot, serializeSlot } from './keySlot';
import {
  associatedDataV3,
  decryptBody,
  ENVELOPE_V3,
  encryptBody,
  isEnvelopeV3,
  type MessageContext,
  type MessageEnvelope,
  parseAnyEnvelope,
  type RecipientDevice,
  serializeEnvelope,
  slotBinding,
} from './messageEnvelope';
import type { OneTimePreKeyRecord, PreKeyBundle, SignedPreKeyRecord } from './preKeys';
import {
  archiveActive,
  decryptSlot,
  encryptSlot,
  initiateSession,
  installSession,
  type SessionRecord,
  type SessionState,
} from './sessionRecord';
import { decryptEnvelope } from './staticEnvelope';

export const PLAINTEXT_CACHE_TTL_MS = 7 * 24 * 60 * 60_000;
export const STORY_PLAINTEXT_CACHE_TTL_MS = 2 * 24 * 60 * 60_000;
export const SESSION_RESET_INTERVAL_MS = 10 * 60_000;

/** The backend takes no more device ids in one question. */
const BUNDLES_AT_ONCE = 200;

/** What the key directory vouches for about a device. */
export interface TrustedDevice {
  userId: string;
  identityKey: string;
  /** Null before one was seen. */
  signingKey: string | null;
}

export interface SessionManagerOptions {
  sodium: Sodium;
  /** This device. */
  local: { userId: string; deviceId: string; identity: KeyPair; signing: KeyPair };
  store: Pick<SqliteRatchetStore, 'get' | 'getAll' | 'keys' | 'write'>;
  directory: {
    trusted(deviceId: string): Promise<TrustedDevice | null>;
    pinSigningKey(deviceId: string, userId: string, signingKey: string): Promise<void>;
  };
  server: { claimBundles(deviceIds: string[]): Promise<PreKeyBundle[]> };
  /** Finds out, once, whether the store came back from a backup; then it calls `renewAll`. */
  renewIfRestored(): Promise<void>;
  hooks?: {
    log?(message: string, detail?: unknown): void;
    onSessionBroken?(deviceId: string, context: MessageContext): void;
    onPreKeysConsumed?(): void;
  };
  now?: () => number;
}

/**
 * End-to-end encryption of one account on one device. All state is in the store, and a session is
 * stored before anything encrypted with it leaves: a key that was used twice would give away both
 * messages.
 */
export class SessionManager {
  readonly #options: SessionManagerOptions;
  readonly #now: () => number;
  /** By remote device: whoever changes its sessions reads and writes them under this lock. */
  readonly #locks = new KeyedMutex();

  constructor(options: SessionManagerOptions) {
    this.#options = options;
    this.#now = options.now ?? serverNow;
  }

  get deviceId(): string {
    return this.#options.local.deviceId;
  }

  /** Devices that cannot be reached safely are left out; without any left, it fails. */
  async encrypt(
    context: MessageContext,
    plaintext: string,
    recipients: RecipientDevice[],
  ): Promise<string> {
    if (context.senderDeviceId !== this.deviceId)
      throw new Error('Sender device does not match this device');
    await this.#options.renewIfRestored();

    const targets = this.#targetsOf(recipients);
    const ids = targets.map(deviceIdOf);
    let missing: string[] = [];
    const envelope = await this.#locks.runAll(ids, async () => {
      const records = await this.#records(targets);
      missing = ids.filter((id) => !canEncrypt(records.get(id)));
      if (missing.length > 0) return null;
      return this.#encryptFor(targets, records, new Map(), context, plaintext);
    });
    if (envelope !== null) return envelope;

    // Without the locks, and so the sessions are read again: a message may open one meanwhile.
    const bundles = await this.#claimBundles(missing);
    return this.#locks.runAll(ids, async () =>
      this.#encryptFor(targets, await this.#records(targets), bundles, context, plaintext),
    );
  }

  /** With `retry`, a message that failed before does not ask for a new session again. */
  async decrypt(
    context: MessageContext,
    envelopeText: string,
    senderIdentityKey: string,
    { retry = false } = {},
  ): Promise<string> {
    const envelope = parseAnyEnvelope(envelopeText);
    if (!isEnvelopeV3(envelope)) return this.#decryptV2(context, envelope, senderIdentityKey);

    const { senderDeviceId } = context;
    if (senderDeviceId !== this.deviceId && typeof envelope.k[this.deviceId] === 'string')
      return this.#locks.run(senderDeviceId, () =>
        this.#decryptV3(context, envelope, senderIdentityKey, retry),
      );

    const cached = await this.cachedPlaintext(context);
    if (cached !== null) return cached;
    if (senderDeviceId !== this.deviceId) throw new NotAddressedToDeviceError();
    // Once this answer is stored, nothing tells any more that the message was not known.
    await this.#options.renewIfRestored();
    throw new OwnMessageUnavailableError();
  }

  async hasSession(deviceId: string): Promise<boolean> {
    return Boolean((await this.#record(deviceId))?.active);
  }

  /** The next message to the device opens a new session. */
  resetSession(deviceId: string): Promise<void> {
    return this.#locks.run(deviceId, async () => {
      const record = await this.#record(deviceId);
      if (record?.active)
        await this.#options.store.write([sessionWrite(deviceId, archiveActive(record))]);
    });
  }

  /**
   * For a store that came back from a backup: what it holds has served since. Every device is written
   * to with a new session, and new prekeys are published; what is on its way can still be read.
   */
  async renewAll(): Promise<void> {
    const { store } = this.#options;
    const deviceIds = await store.keys('session');
    await this.#locks.runAll(deviceIds, async () => {
      const records = await store.getAll<SessionRecord>('session', deviceIds);
      const archived = [...records].map(([id, record]) => sessionWrite(id, archiveActive(record)));
      await store.write([...archived, { ns: 'meta', key: 'prekeys', value: null }]);
    });
  }

  cachedPlaintext(context: MessageContext): Promise<string | null> {
    return this.#options.store.get<string>('pt', cacheKeyFor(context));
  }

  /**
   * Puts the session with the sender aside and asks for a new one, at most every ten minutes.
   * Runs under the lock of that device.
   */
  async markBroken(context: MessageContext): Promise<void> {
    const { store, hooks } = this.#options;
    const { senderDeviceId } = context;
    const now = this.#now();
    const record = await this.#record(senderDeviceId);
    const lastReset = (await store.get<number>('meta', `reset:${senderDeviceId}`)) ?? 0;
    // Also when it was noted by a clock that was ahead.
    const isResetDue = Math.abs(now - lastReset) >= SESSION_RESET_INTERVAL_MS;

    const writes: StoreWrite[] = [];
    if (record?.active) writes.push(sessionWrite(senderDeviceId, archiveActive(record)));
    if (isResetDue)
      writes.push({
        ns: 'meta',
        key: `reset:${senderDeviceId}`,
        value: now,
        expiresAt: now + SESSION_RESET_INTERVAL_MS,
      });
    await store.write(writes);
    hooks?.log?.('session with device is broken; reset scheduled', senderDeviceId);
    if (isResetDue) hooks?.onSessionBroken?.(senderDeviceId, context);
  }

  /** All but this device; the first entry of a device counts. */
  #targetsOf(recipients: RecipientDevice[]): RecipientDevice[] {
    const targets = new Map<string, RecipientDevice>();
    for (const recipient of recipients) {
      const { deviceId } = recipient;
      if (deviceId !== this.deviceId && !targets.has(deviceId)) targets.set(deviceId, recipient);
    }
    return [...targets.values()];
  }

  /** Published keys, by device id. */
  async #claimBundles(missing: string[]): Promise<Map<string, PreKeyBundle>> {
    const claims = slices(missing, BUNDLES_AT_ONCE).map((ids) =>
      this.#options.server.claimBundles(ids),
    );
    return new Map((await Promise.all(claims)).flat().map((bundle) => [bundle.deviceId, bundle]));
  }

  /** All sessions are stored in one write: for each on its own, a phone would wait for its disk. */
  async #encryptFor(
    targets: RecipientDevice[],
    records: Map<string, SessionRecord>,
    bundles: Map<string, PreKeyBundle>,
    context: MessageContext,
    plaintext: string,
  ): Promise<string> {
    const { sodium, store } = this.#options;
    const data = associatedDataV3(context);
    const { n, c, contentKey } = encryptBody(sodium, plaintext, data);
    const k: Record<string, string> = {};
    const writes: StoreWrite[] = [];
    try {
      const binding = slotBinding(sodium, data);
      for (const target of targets) {
        const { deviceId } = target;
        let record = records.get(deviceId);
        if (!record || !canEncrypt(record)) {
          const session = await this.#establish(target, bundles.get(deviceId));
          if (!session) continue;
          record = installSession(record ?? null, session);
        }
        const encrypted = encryptSlot(sodium, record, contentKey, binding);
        k[deviceId] = serializeSlot(sodium, encrypted.slot);
        writes.push(sessionWrite(deviceId, encrypted.record));
      }
    } finally {
      wipe(contentKey);
    }
    if (targets.length > 0 && writes.length === 0) throw new NoReachableDevicesError();

    await store.write([...writes, this.#cacheWrite(context, plaintext)]);
    return serializeEnvelope({ v: ENVELOPE_V3, n, c, k });
  }

  /** Gives null for a device that has no keys or none to be trusted. */
  async #establish(
    { deviceId, publicKey }: RecipientDevice,
    bundle: PreKeyBundle | undefined,
  ): Promise<SessionState | null> {
    const { sodium, local, directory, hooks } = this.#options;
    if (!bundle) {
      hooks?.log?.('no prekey bundle for device; skipped', deviceId);
      return null;
    }
    const trusted = await directory.trusted(deviceId);
    const pinned = {
      identityKey: trusted?.identityKey ?? publicKey,
      signingKey: trusted?.signingKey ?? null,
    };
    if (pinned.identityKey !== publicKey) {
      hooks?.log?.('recipient identity key differs from pinned key; skipped', deviceId);
      return null;
    }
    try {
      const session = initiateSession(sodium, local, bundle, pinned, this.#now());
      if (pinned.signingKey === null)
        await directory.pinSigningKey(
          deviceId,
          trusted?.userId ?? bundle.userId,
          bundle.signingKey,
        );
      return session;
    } catch (error) {
      if (!(error instanceof InvalidBundleError)) throw error;
      hooks?.log?.('rejected prekey bundle', { deviceId, reason: error.message });
      return null;
    }
  }

  #decryptV2(
    context: MessageContext,
    envelope: MessageEnvelope,
    senderIdentityKey: string,
  ): string {
    const { sodium, local } = this.#options;
    const { deviceId, identity } = local;
    return decryptEnvelope(sodium, envelope, context, deviceId, identity.priv, senderIdentityKey);
  }

  /** Stores the session, the plaintext and the use of a prekey together, or nothing. */
  async #decryptV3(
    context: MessageContext,
    envelope: MessageEnvelope,
    senderIdentityKey: string,
    retry: boolean,
  ): Promise<string> {
    // Fetched again, or the app was closed before it could store the message.
    const cached = await this.cachedPlaintext(context);
    if (cached !== null) return cached;

    const { sodium, local, store, hooks } = this.#options;
    const { senderDeviceId } = context;
    const slot = parseSlot(sodium, envelope.k[this.deviceId]);
    const record = await this.#record(senderDeviceId);
    const data = associatedDataV3(context);
    const opened = await decryptSlot(sodium, record, slot, slotBinding(sodium, data), {
      local,
      remoteDeviceId: senderDeviceId,
      remoteIdentityKey: senderIdentityKey,
      loadSignedPreKey: (id) => store.get<SignedPreKeyRecord>('spk', String(id)),
      loadOneTimePreKey: (id) => store.get<OneTimePreKeyRecord>('opk', String(id)),
      now: this.#now(),
    }).catch(async (error) => {
      if (isSessionBroken(error) && !retry) await this.markBroken(context);
      throw error;
    });

    let plaintext: string;
    try {
      plaintext = decryptBody(sodium, envelope, data, opened.payload);
    } finally {
      wipe(opened.payload);
    }
    const writes = [
      sessionWrite(senderDeviceId, opened.record),
      this.#cacheWrite(context, plaintext),
    ];
    const usedPreKey = opened.consumedOneTimePreKey;
    if (usedPreKey !== undefined) writes.push({ ns: 'opk', key: String(usedPreKey), value: null });
    await store.write(writes);
    if (usedPreKey !== undefined) hooks?.onPreKeysConsumed?.();
    return plaintext;
  }

  #cacheWrite(context: MessageContext, plaintext: string): StoreWrite {
    const isStory = context.conversationId.startsWith('story:');
    return {
      ns: 'pt',
      key: cacheKeyFor(context),
      value: plaintext,
      ref: context.messageId,
      expiresAt: this.#now() + (isStory ? STORY_PLAINTEXT_CACHE_TTL_MS : PLAINTEXT_CACHE_TTL_MS),
    };
  }

  #record(deviceId: string): Promise<SessionRecord | null> {
    return this.#options.store.get<SessionRecord>('session', deviceId);
  }

  #records(devices: RecipientDevice[]): Promise<Map<string, SessionRecord>> {
    return this.#options.store.getAll<SessionRecord>('session', devices.map(deviceIdOf));
  }
}

export const cacheKeyFor = (context: MessageContext): string =>
  [context.conversationId, context.messageId, context.senderDeviceId].join('|');

const deviceIdOf = ({ deviceId }: RecipientDevice): string => deviceId;

const canEncrypt = (record: SessionRecord | undefined): boolean =>
  Boolean(record?.active && canSend(record.active.ratchet));

const sessionWrite = (deviceId: string, record: SessionRecord): StoreWrite => ({
  ns: 'session',
  key: deviceId,
  value: record,
});
