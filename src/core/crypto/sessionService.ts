import { generateUUID, supabase } from '@/core/backend';
import { databaseService } from '@/core/storage/databaseService';
import { readKnownTimes } from '@/core/storage/knownHistory';
import { SqliteRatchetStore } from '@/core/storage/sealedSessionStore';
import { getSodium } from '@/platform/crypto/sodium';
import { loadOnce } from '@/platform/loadOnce';
import { cryptoManager } from './cryptoManager';
import { DecryptionError } from './decryptionErrors';
import { keyDirectory } from './keyDirectory';
import type { MessageContext } from './messageEnvelope';
import { createPreKeyServer } from './preKeyServer';
import { PreKeyUpkeep } from './preKeyUpkeep';
import { sessionResetPlaintext } from './sessionControl';
import { SessionManager } from './sessionManager';

const REFRESH_INTERVAL_MS = 6 * 60 * 60_000;
/** Wait a moment before refreshing, because several prekeys are often used at once. */
const REFRESH_DELAY_MS = 5000;
const RETRY_MS = 30_000;

/** Contexts of messages outside of conversations, where no session reset can be sent. */
const NO_CONVERSATION = /^(story|self):/;

interface Engine {
  userId: string;
  deviceId: string;
  /** Publishes the first keys of a new device. Never rejects. */
  publishing?: Promise<void>;
  /** Resolves when others can write to this device, or after a failure that will be retried. */
  ready: Promise<void>;
}

/** Runs the session engine of the signed-in device, and keeps the device reachable for others. */
export class SessionService {
  #engine: Engine | null = null;
  #refreshTimer: ReturnType<typeof setInterval> | undefined;
  /** For the next retry or prekey refresh. */
  #soonTimer: ReturnType<typeof setTimeout> | undefined;

  /**
   * Never rejects, and retries until `stop`. Resolves when others can write to this device, or
   * after the first failure.
   */
  start(userId: string, deviceId: string): Promise<void> {
    if (this.#engine?.userId === userId && this.#engine.deviceId === deviceId)
      return this.#engine.ready;

    this.stop();
    const engine: Engine = { userId, deviceId, ready: Promise.resolve() };
    this.#engine = engine;
    const sessions = this.#open(engine);
    // Attach the sessions while they are still being opened, so that messages wait for them.
    cryptoManager.attachSessions(userId, sessions);
    engine.ready = sessions.then(
      () => engine.publishing,
      (error) => {
        console.warn('[SessionService] start failed:', error.message);
        if (this.#engine !== engine) return;
        this.#engine = null;
        this.#soon(RETRY_MS, () => this.start(userId, deviceId));
      },
    );
    return engine.ready;
  }

  stop(): void {
    clearInterval(this.#refreshTimer);
    clearTimeout(this.#soonTimer);
    this.#engine = null;
    cryptoManager.detachSessions();
  }

  async #open(engine: Engine): Promise<SessionManager> {
    const { userId, deviceId } = engine;
    // Opens the database again if that has failed before, for example on a full phone.
    databaseService.open(userId);
    // Get the database before anything else, because later it could be the next account's.
    const database = await databaseService.db();
    const knownTimes = await readKnownTimes(database);
    const sodium = await getSodium();
    const local = { userId, deviceId, ...(await cryptoManager.getSessionKeys(userId)) };
    const { key, created } = await cryptoManager.getSessionStoreKey(userId);
    const store = new SqliteRatchetStore(sodium, async () => database, key);
    const isNew = created || (await readOwner(store)) !== deviceId;
    if (isNew) {
      await store.wipe();
      await store.write([{ ns: 'meta', key: 'owner', value: deviceId }]);
    }

    const server = createPreKeyServer(supabase);
    const upkeep = new PreKeyUpkeep({ sodium, local, store, server });
    const renewIfRestored = loadOnce(async () => {
      if (!isNew && (await isFromBackup(manager, knownTimes))) await manager.renewAll();
    });
    const refresh = async () => {
      try {
        await renewIfRestored();
        await upkeep.refreshPreKeys();
      } catch (error) {
        if (this.#engine !== engine) return;
        console.warn('[SessionService] prekey refresh failed:', (error as Error).message);
        // Retry soon, because nobody can write to a new device without published prekeys.
        refreshIn(RETRY_MS);
      }
    };
    const refreshIn = (delayMs: number) => {
      if (this.#engine === engine) this.#soon(delayMs, refresh);
    };
    const manager = new SessionManager({
      sodium,
      local,
      store,
      directory: keyDirectory,
      server,
      renewIfRestored,
      hooks: {
        log: (message, detail = '') => console.warn(`[Sessions] ${message}`, detail),
        onSessionBroken: (remoteDeviceId, context) =>
          void sendReset(manager, remoteDeviceId, context),
        onPreKeysConsumed: () => refreshIn(REFRESH_DELAY_MS),
      },
    });
    if (this.#engine !== engine) throw new Error('superseded by another sign-in');

    const publishing = refresh();
    if (isNew) engine.publishing = publishing;
    this.#refreshTimer = setInterval(refresh, REFRESH_INTERVAL_MS);
    return manager;
  }

  #soon(delayMs: number, work: () => unknown): void {
    clearTimeout(this.#soonTimer);
    this.#soonTimer = setTimeout(work, delayMs);
  }
}

export const sessionService = new SessionService();

/** Id of the device that the store belongs to. Null if the store is new or its key was lost. */
async function readOwner(store: SqliteRatchetStore): Promise<string | null> {
  try {
    return await store.get<string>('meta', 'owner');
  } catch (error) {
    if (error instanceof DecryptionError) return null;
    throw error;
  }
}

/**
 * Whether this device's data was restored from a backup, as can happen to a browser's profile. The
 * device then doesn't know the last message that it has sent.
 *
 * @param knownTimes how far each conversation had been read when the engine started
 */
async function isFromBackup(
  manager: SessionManager,
  knownTimes: Map<string, string>,
): Promise<boolean> {
  const { data: last } = await supabase
    .rpc('get_last_sent_message', { p_device_id: manager.deviceId })
    .maybeSingle()
    .throwOnError();
  if (!last) return false;
  const { id: messageId, conversation_id: conversationId, created_at: sentAt } = last;
  if (sentAt <= (knownTimes.get(conversationId) ?? '')) return false;
  const context = { conversationId, messageId, senderDeviceId: manager.deviceId };
  return (await manager.cachedPlaintext(context)) === null;
}

/**
 * Sends a control message to a device whose last message could not be read. This starts a new
 * session between the two. Nobody else can read the message, and no screen shows it.
 */
async function sendReset(
  manager: SessionManager,
  remoteDeviceId: string,
  { conversationId }: MessageContext,
): Promise<void> {
  if (NO_CONVERSATION.test(conversationId)) return;
  try {
    const remote = await keyDirectory.trusted(remoteDeviceId);
    if (!remote) return;
    const messageId = generateUUID();
    const senderDeviceId = manager.deviceId;
    const ciphertext = await manager.encrypt(
      { conversationId, messageId, senderDeviceId },
      sessionResetPlaintext(),
      [{ deviceId: remoteDeviceId, publicKey: remote.identityKey }],
    );
    await supabase
      .rpc('send_message', {
        p_id: messageId,
        p_conversation_id: conversationId,
        p_sender_device_id: senderDeviceId,
        p_ciphertext: ciphertext,
        p_message_type: 'reaction',
        p_only_for: remote.userId,
      })
      .throwOnError();
  } catch (error) {
    console.warn('[SessionService] session reset not sent:', (error as Error).message);
  }
}
