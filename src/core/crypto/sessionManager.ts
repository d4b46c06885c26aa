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

/** The backend accepts at most this many device ids in one request. */
const BUNDLES_AT_ONCE = 200;

/** A device's owner and keys, as the key directory knows them. */
export interface TrustedDevice {
  userId: string;
  identityKey: string;
  /** Null until a signing key was seen. */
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
  /** Checks once whether the store was restored from a backup, and if so, calls `renewAll`. */
  renewIfRestored(): Promise<void>;
  hooks?: {
    log?(message: string, detail?: unknown): void;
    onSessionBroken?(deviceId: string, context: MessageContext): void;
    onPreKeysConsumed?(): void;
  };
  now?: () => number;
}

/**
 * End-to-end encryption of one account on one device. All state is in the store. A session is
 * stored before anything encrypted with it is sent, because using a key for two messages would
 * reveal both.
 */
export class SessionManager {
  readonly #options: SessionManagerOptions;
  readonly #now: () => number;
  /**
   * By id of the remote device. Code that changes a device's sessions reads and writes them under
   * this lock.
   */
  readonly #locks = new KeyedMutex();

  constructor(options: SessionManagerOptions) {
    this.#options = options;
    this.#now = options.now ?? serverNow;
  }

  get deviceId(): string {
    return this.#options.local.deviceId;
  }

  /** Skips devices that can't be reached safely. Throws if none is left. */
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

    // The keys are loaded without holding the locks. Then the sessions are read again, because a
    // received message may have started one.
    const bundles = await this.#claimBundles(missing);
    return this.#locks.runAll(ids, async () =>
      this.#encryptFor(targets, await this.#records(targets), bundles, context, plaintext),
    );
  }

  /**
   * Set `retry` for a message that failed before, so that it doesn't request a new session again.
   */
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
    // Check for a restored backup first. Once the app has stored that this message is unavailable,
    // nothing shows any more that this device didn't know it.
    await this.#options.renewIfRestored();
    throw new OwnMessageUnavailableError();
  }

  async hasSession(deviceId: string): Promise<boolean> {
    return Boolean((await this.#record(deviceId))?.active);
  }

  /** The next message to the device starts a new session. */
  resetSession(deviceId: string): Promise<void> {
    return this.#locks.run(deviceId, async () => {
      const record = await this.#record(deviceId);
      if (record?.active)
        await this.#options.store.write([sessionWrite(deviceId, archiveActive(record))]);
    });
  }

  /**
   * For a store that was restored from a backup, whose keys may have been used since. The next
   * message to each device starts a new session, and new prekeys are published. Messages that were
   * already sent to this device can still be read.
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
   * Archives the session with the sender, and requests a new one at most every ten minutes. The
   * caller holds the lock of the sender's device.
   */
  async markBroken(context: MessageContext): Promise<void> {
    const { store, hooks } = this.#options;
    const { senderDeviceId } = context;
    const now = this.#now();
    const record = await this.#record(senderDeviceId);
    const lastReset = (await store.get<number>('meta', `reset:${senderDeviceId}`)) ?? 0;
    // Compare the distance, because a clock that was ahead may have stored a time in the future.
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

  /** All recipients except this device. If a device is listed twice, its first entry counts. */
  #targetsOf(recipients: RecipientDevice[]): RecipientDevice[] {
    const targets = new Map<string, RecipientDevice>();
    for (const recipient of recipients) {
      const { deviceId } = recipient;
      if (deviceId !== this.deviceId && !targets.has(deviceId)) targets.set(deviceId, recipient);
    }
    return [...targets.values()];
  }

  /** Loads the published keys of these devices, by device id. */
  async #claimBundles(missing: string[]): Promise<Map<string, PreKeyBundle>> {
    const claims = slices(missing, BUNDLES_AT_ONCE).map((ids) =>
      this.#options.server.claimBundles(ids),
    );
    return new Map((await Promise.all(claims)).flat().map((bundle) => [bundle.deviceId, bundle]));
  }

  /**
   * Stores all sessions in one write, because a phone would wait for its disk after each single
   * one.
   */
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

  /** Returns null if the device has no published keys, or none that can be trusted. */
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

  /** Stores the session and the plaintext, and deletes a used prekey, all in one write. */
  async #decryptV3(
    context: MessageContext,
    envelope: MessageEnvelope,
    senderIdentityKey: string,
    retry: boolean,
  ): Promise<string> {
    // The message is already decrypted if it is fetched again, or if the app was closed before it
    // could store the message.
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
