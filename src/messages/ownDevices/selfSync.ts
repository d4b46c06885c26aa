import type { SessionSnapshot } from '@/core/auth/session';
import { KeyedMutex } from '@/core/keyedMutex';
import type { Connection } from '@/platform/storage/database';
import { toMillis } from '../format/times';
import { readLinkedAt } from '../receiving/marks';
import { databaseOf } from '../stored/databaseOf';
import { isLatest, markRead } from '../stored/messageTable';
import { readSyncState, saveSyncState } from '../stored/syncState';
import { EVENTS_AT_ONCE, fetchEvents, otherDevices, readEvents, sendEvent } from './selfSyncEvents';
import {
  chunkReadItems,
  chunkStarItems,
  type ReadItem,
  type SelfSyncPayload,
  type StarItem,
  shouldApplyStar,
} from './selfSyncPayload';

type Listener<Item> = (items: Item[]) => void;

const CURSOR = 'self_sync_cursor';

/** Keeps stars and read marks the same on all devices of a person. Nobody else can read them. */
export class SelfSync {
  readonly #starListeners = new Set<Listener<StarItem>>();
  readonly #readListeners = new Set<Listener<ReadItem>>();
  readonly #turns = new KeyedMutex();

  /** Calls the listener with changes from other devices. Returns a function that removes it. */
  onStarsChanged = (listener: Listener<StarItem>) => listen(this.#starListeners, listener);
  onReadsChanged = (listener: Listener<ReadItem>) => listen(this.#readListeners, listener);

  /** Sends all pending changes to the other devices. Changes that cannot be sent stay pending. */
  async publish(session: SessionSnapshot): Promise<void> {
    if (session.isDemo) return;
    try {
      await this.#turns.run(`publish ${session.userId}`, () => publishWaiting(session));
    } catch (error) {
      console.warn('[SelfSync] publish failed:', (error as Error).message);
    }
  }

  /** Applies the changes from the other devices. Throws when the backend cannot be reached. */
  async pull(session: SessionSnapshot): Promise<void> {
    if (session.isDemo) return;
    void this.publish(session);
    await this.#turns.run(`pull ${session.userId}`, () => this.#pullAll(session));
  }

  async #pullAll(session: SessionSnapshot): Promise<void> {
    const database = await databaseOf(session);
    // Earlier events were not encrypted for this device.
    const linkedAt = await readLinkedAt(database, session);
    for (let isMore = true; isMore; ) {
      const events = await fetchEvents((await readSyncState(database, CURSOR)) ?? linkedAt);
      const last = events.at(-1);
      if (!last) return;
      const payloads = await readEvents(session, events);
      const [stars, reads] = await database.transaction(async (connection) => {
        const changes = await applyAll(connection, payloads);
        await saveSyncState(connection, CURSOR, last.created_at);
        return changes;
      });
      if (stars.length > 0) for (const tell of this.#starListeners) tell(stars);
      if (reads.length > 0) for (const tell of this.#readListeners) tell(reads);
      isMore = events.length === EVENTS_AT_ONCE;
    }
  }
}

export const selfSync = new SelfSync();

/** Stores stars together with the pending changes for the other devices. */
export async function saveStars(connection: Connection, items: StarItem[]): Promise<void> {
  const knownAt = await readStarTimes(connection, items);
  // Clocks differ a little, and other devices only apply changes that are later than their own. So
  // each change gets a later time than the last one.
  const later = items.map((item) => {
    const known = toMillis(knownAt.get(item.id));
    return known >= toMillis(item.at) ? { ...item, at: new Date(known + 1).toISOString() } : item;
  });
  await storeStars(connection, later);
  await connection.runMany(
    'REPLACE INTO self_sync_outbox (key, item_json) VALUES (?, ?)',
    later.map((item) => [`star:${item.id}`, JSON.stringify(item)]),
  );
}

/**
 * Stores that the conversation was read here. Returns true when the other devices must be notified.
 */
export async function saveReadMark(connection: Connection, item: ReadItem): Promise<boolean> {
  if (!(await isLatest(connection, `read:${item.c}`, item.at))) return false;
  await connection.run('REPLACE INTO self_sync_outbox (key, item_json) VALUES (?, ?)', [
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
  if (devices.length > 0)
    for (const payload of payloads) await sendEvent(session, payload, devices);
  await database.transaction((connection) =>
    connection.runMany(
      'DELETE FROM self_sync_outbox WHERE key = ? AND item_json = ?',
      waiting.map(({ key, item }) => [key, item]),
    ),
  );
}

/** Returns the items that were newer than those on this device. */
async function applyAll(
  connection: Connection,
  payloads: SelfSyncPayload[],
): Promise<[StarItem[], ReadItem[]]> {
  const stars: StarItem[] = [];
  const reads: ReadItem[] = [];
  for (const payload of payloads) {
    if (payload.t === 'stars') {
      const knownAt = await readStarTimes(connection, payload.items);
      const newer = payload.items.filter(({ id, at }) => shouldApplyStar(knownAt.get(id), at));
      await storeStars(connection, newer);
      stars.push(...newer);
    } else
      for (const item of payload.items) if (await applyRead(connection, item)) reads.push(item);
  }
  return [stars, reads];
}

async function readStarTimes(
  connection: Connection,
  items: StarItem[],
): Promise<Map<string, string>> {
  const stored = await connection.all<{ id: string; at: string }>(
    `SELECT message_id AS id, updated_at AS at FROM message_stars
    WHERE message_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(items.map(({ id }) => id))],
  );
  return new Map(stored.map(({ id, at }) => [id, at]));
}

const storeStars = (connection: Connection, items: StarItem[]): Promise<void> =>
  connection.runMany(
    `REPLACE INTO message_stars (message_id, conversation_id, starred, updated_at)
    VALUES (?, ?, ?, ?)`,
    items.map(({ id, c, s, at }) => [id, c, s ? 1 : 0, at]),
  );

async function applyRead(connection: Connection, { c, at }: ReadItem): Promise<boolean> {
  if (!(await isLatest(connection, `read:${c}`, at))) return false;
  await markRead(connection, [c]);
  return true;
}

function listen<Item>(listeners: Set<Listener<Item>>, listener: Listener<Item>): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
