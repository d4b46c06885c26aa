/*
 * Carries stars and read marks between the devices of one account as encrypted events. Local
 * changes wait in `self_sync_outbox` until `publish` sends them in chunks to the account's other
 * devices. `pull` starts a publish, then fetches events page by page after a stored cursor,
 * decrypts them, applies what is newer and tells the listeners. Rows and cursor change in one
 * transaction, so an interrupted pull repeats a page instead of losing it.
 */
import type { SessionSnapshot } from '@/core/auth/session';
import { generateUUID, supabase } from '@/core/backend';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { DecryptionError, NotAddressedToDeviceError } from '@/core/crypto/decryptionErrors';
import { KeyedMutex } from '@/core/crypto/keyedMutex';
import type { RecipientDevice } from '@/core/crypto/messageEnvelope';
import type { DeviceKey } from '@/core/storage/deviceKey';
import type { Connection } from '@/platform/database';
import { databaseOf } from './accountStorage';
import { readDeviceKeys } from './deviceKeys';
import { isLatest, markRead } from './messageTable';
import {
  chunkReadItems,
  chunkStarItems,
  parseSelfSyncPayload,
  type ReadItem,
  type SelfSyncPayload,
  type StarItem,
  shouldApplyStar,
} from './selfSyncPayload';

interface SelfSyncEvent {
  id: string;
  sender_device_id: string;
  ciphertext: string;
  created_at: string;
}

type Listener<Item> = (items: Item[]) => void;

const PAGE_SIZE = 100;
const CURSOR = 'self_sync_cursor';

/** Stars and read marks are the same on all devices of a person; nobody else can read them. */
export class SelfSync {
  readonly #starListeners = new Set<Listener<StarItem>>();
  readonly #readListeners = new Set<Listener<ReadItem>>();
  /**
   * The keys used below start with `publish` or `pull`, so the two don't wait for each other,
   * while two pulls of one account do.
   */
  readonly #turns = new KeyedMutex();

  /** Changes that another device has made. Gives the function that removes the listener. */
  onStarsChanged = (listener: Listener<StarItem>) => listen(this.#starListeners, listener);
  onReadsChanged = (listener: Listener<ReadItem>) => listen(this.#readListeners, listener);

  /** Tells the other devices all that waits for it. What cannot be sent goes on waiting. */
  async publish(session: SessionSnapshot): Promise<void> {
    if (session.isDemo) return;
    try {
      await this.#turns.run(`publish ${session.userId}`, () => publishWaiting(session));
    } catch (error) {
      console.warn('[SelfSync] publish failed:', (error as Error).message);
    }
  }

  /** Takes over what the other devices have told. Never fails. */
  async pull(session: SessionSnapshot): Promise<void> {
    if (session.isDemo) return;
    // Not awaited, so slow sending doesn't hold up the pull. `publish` catches its own errors, and
    // this call is also the retry for items that could not be sent earlier.
    void this.publish(session);
    try {
      await this.#turns.run(`pull ${session.userId}`, () => this.#pullAll(session));
    } catch (error) {
      console.warn('[SelfSync] pull failed:', (error as Error).message);
    }
  }

  async #pullAll(session: SessionSnapshot): Promise<void> {
    const database = await databaseOf(session);
    for (let isMore = true; isMore; ) {
      // The cursor is read anew in each round, because the transaction below has moved it to the
      // end of the page before.
      const events = await fetchEvents(await readCursor(database));
      const last = events.at(-1);
      if (!last) return;
      const payloads = await readEvents(session, events);
      // If applying fails, the cursor stays where it was and the next pull fetches the same page
      // again.
      const [stars, reads] = await database.transaction(async (connection) => {
        const changes = await applyAll(connection, payloads);
        // Moves past the whole page, including events that `readEvents` skipped. Otherwise a page
        // of unreadable events would be fetched forever.
        await connection.run('REPLACE INTO sync_state VALUES (?, ?)', [CURSOR, last.created_at]);
        return changes;
      });
      // Listeners are told after the commit, so they find the new rows when they read the
      // database.
      if (stars.length > 0) for (const tell of this.#starListeners) tell(stars);
      if (reads.length > 0) for (const tell of this.#readListeners) tell(reads);
      // A full page may have a successor. With exactly 100 events, the next round finds none and
      // returns above.
      isMore = events.length === PAGE_SIZE;
    }
  }
}

/**
 * One shared instance, because the listeners and the turns belong to the object.
 */
export const selfSync = new SelfSync();

/** Keeps a star together with the duty to tell the other devices. */
export async function saveStars(connection: Connection, items: StarItem[]): Promise<void> {
  // Opens no transaction itself. The star and its outbox row are only kept together if the caller
  // runs this inside one. The key holds the message id, so a later change replaces the one still
  // waiting.
  await storeStars(connection, items);
  await connection.runMany(
    'REPLACE INTO self_sync_outbox VALUES (?, ?)',
    items.map((item) => [`star:${item.id}`, JSON.stringify(item)]),
  );
}

/** The conversation was read here; true when the other devices are still to be told. */
export async function saveReadMark(connection: Connection, item: ReadItem): Promise<boolean> {
  // `applyRead` uses the same key, so marks from here and from other devices are compared with
  // each other. An outdated mark is not queued.
  if (!(await isLatest(connection, `read:${item.c}`, item.at))) return false;
  await connection.run('REPLACE INTO self_sync_outbox VALUES (?, ?)', [
    `read:${item.c}`,
    JSON.stringify(item),
  ]);
  return true;
}

async function publishWaiting(session: SessionSnapshot): Promise<void> {
  const database = await databaseOf(session);
  const waiting = await database.all<{ key: string; item: string }>(
    'SELECT key, item_json AS item FROM self_sync_outbox',
  );
  if (waiting.length === 0) return;
  const devices = await otherDevices(session);
  const itemsOf = (kind: string) =>
    waiting.filter(({ key }) => key.startsWith(kind)).map(({ item }) => JSON.parse(item));
  const payloads = [...chunkStarItems(itemsOf('star:')), ...chunkReadItems(itemsOf('read:'))];
  // One failed chunk ends the whole run before the deletion, so all items wait for the next
  // publish and some may be sent twice. Without other devices nothing is sent, and the rows are
  // still removed.
  if (devices.length > 0) for (const payload of payloads) await send(session, payload, devices);
  // Compares the content as well as the key. If a star is removed again while its first state is
  // being sent, the row holds new JSON by then and stays for the next publish.
  await database.transaction((connection) =>
    connection.runMany(
      'DELETE FROM self_sync_outbox WHERE key = ? AND item_json = ?',
      waiting.map(({ key, item }) => [key, item]),
    ),
  );
}

/** Those devices of this account that can read what is published. */
async function otherDevices({ userId, deviceId }: SessionSnapshot): Promise<RecipientDevice[]> {
  const { data } = await supabase
    .from('devices')
    .select('id')
    .is('revoked_at', null)
    .neq('id', deviceId)
    .throwOnError();
  const keys = await readDeviceKeys(data.map(({ id }) => id));
  // The query above doesn't filter by account, so keys of other people's devices are dropped here.
  return [...keys.values()].filter((key) => key.userId === userId);
}

/** Without a session, so that no event is lost with one: nobody asks for these again. */
async function send(
  { userId, deviceId }: SessionSnapshot,
  payload: SelfSyncPayload,
  devices: RecipientDevice[],
): Promise<void> {
  // Created here and not by the backend, because the id goes into the encryption context before
  // the row exists.
  const id = generateUUID();
  const ciphertext = await cryptoManager.encryptStaticEnvelope(
    userId,
    JSON.stringify(payload),
    contextOf(userId, id, deviceId),
    devices,
  );
  await supabase
    .from('self_sync_events')
    .insert({ id, sender_device_id: deviceId, ciphertext })
    .throwOnError();
}

async function fetchEvents(cursor: string | null): Promise<SelfSyncEvent[]> {
  const query = supabase
    .from('self_sync_events')
    .select('id, sender_device_id, ciphertext, created_at');
  // Without a cursor the reading starts at the oldest event. The ascending order matters, because
  // the caller takes the last event as the new cursor.
  const { data } = await (cursor ? query.gt('created_at', cursor) : query)
    .order('created_at')
    .limit(PAGE_SIZE)
    .throwOnError();
  return data;
}

async function readEvents(
  session: SessionSnapshot,
  events: SelfSyncEvent[],
): Promise<SelfSyncPayload[]> {
  const keys = await readDeviceKeys(events.map((event) => event.sender_device_id));
  const payloads: SelfSyncPayload[] = [];
  for (const event of events) {
    const sender = keys.get(event.sender_device_id);
    // Leaves out this device's own events and those whose sender has no known key or belongs to
    // another account.
    if (event.sender_device_id === session.deviceId || sender?.userId !== session.userId) continue;
    const payload = await readEvent(session, event, sender);
    if (payload) payloads.push(payload);
  }
  return payloads;
}

async function readEvent(
  { userId, deviceId }: SessionSnapshot,
  { id, ciphertext }: SelfSyncEvent,
  sender: DeviceKey,
): Promise<SelfSyncPayload | null> {
  // Built from the row's id and the sender's device, the same values that `send` used for
  // encrypting.
  const context = contextOf(userId, id, sender.deviceId);
  try {
    return parseSelfSyncPayload(
      await cryptoManager.decryptMessage(userId, deviceId, ciphertext, context, sender.publicKey),
    );
  } catch (error) {
    // Published before this device was there.
    if (error instanceof NotAddressedToDeviceError) return null;
    // Only a message that can't be decrypted is skipped for good. Other errors end the pull before
    // the cursor moves, so the event is read again.
    if (!(error instanceof DecryptionError)) throw error;
    console.warn('[SelfSync] skipped an event:', error.message);
    return null;
  }
}

/** Gives what was newer than what this device knew. */
async function applyAll(
  connection: Connection,
  payloads: SelfSyncPayload[],
): Promise<[StarItem[], ReadItem[]]> {
  const stars: StarItem[] = [];
  const reads: ReadItem[] = [];
  for (const payload of payloads) {
    if (payload.t === 'stars') {
      // Compared per payload and stored at once, so a later payload of the same page is measured
      // against the earlier one.
      const newer = await selectNewer(connection, payload.items);
      await storeStars(connection, newer);
      stars.push(...newer);
    } else
      for (const item of payload.items) if (await applyRead(connection, item)) reads.push(item);
  }
  return [stars, reads];
}

async function selectNewer(connection: Connection, items: StarItem[]): Promise<StarItem[]> {
  // The ids travel as one JSON parameter, so the statement stays the same for any number of them.
  const stored = await connection.all<{ id: string; at: string }>(
    `SELECT message_id AS id, updated_at AS at FROM message_stars
    WHERE message_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(items.map(({ id }) => id))],
  );
  // A message without a stored row gives undefined as its known time.
  const knownAt = new Map(stored.map(({ id, at }) => [id, at]));
  return items.filter(({ id, at }) => shouldApplyStar(knownAt.get(id), at));
}

/**
 * A removed star stays as a row with 0, because its time is needed to recognize older changes that
 * arrive later.
 */
const storeStars = (connection: Connection, items: StarItem[]): Promise<void> =>
  connection.runMany(
    `REPLACE INTO message_stars (message_id, conversation_id, starred, updated_at)
    VALUES (?, ?, ?, ?)`,
    items.map(({ id, c, s, at }) => [id, c, s ? 1 : 0, at]),
  );

async function applyRead(connection: Connection, { c, at }: ReadItem): Promise<boolean> {
  if (!(await isLatest(connection, `read:${c}`, at))) return false;
  await markRead(connection, c);
  return true;
}

async function readCursor(connection: Connection): Promise<string | null> {
  const row = await connection.first<{ value: string }>(
    'SELECT value FROM sync_state WHERE key = ?',
    [CURSOR],
  );
  return row?.value ?? null;
}

/**
 * The set holds a function once, even if it is added twice, and the first removal then ends both.
 */
function listen<Item>(listeners: Set<Listener<Item>>, listener: Listener<Item>): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/**
 * `send` and `readEvent` both get their context here, so a change affects writing and reading
 * alike.
 */
const contextOf = (userId: string, messageId: string, senderDeviceId: string) => ({
  conversationId: `self:${userId}`,
  messageId,
  senderDeviceId,
});
