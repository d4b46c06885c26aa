import { setTimeout as sleep } from 'node:timers/promises';
import type { Database } from './database.ts';
import type { Topics } from './realtimeTopics.ts';

export interface DeliveryOptions {
  /** Limit for broadcasts from SQL, averaged over a minute. Unlimited if missing. */
  eventsPerSecond?: number;
  /** Limit for presence messages, counted per receiving client. Averaged and unlimited likewise. */
  presencesPerSecond?: number;
  /** How long connecting to the database takes, for the first topic and after a lost connection. */
  connectMs?: number;
  /** How long a topic then takes to report that it is ready. Topics become ready in any order. */
  readyMs?(topic: string): number;
}

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

/**
 * Delivers the committed rows of `realtime.messages`, each once and in order. As on the hosted
 * service, messages over the rate limit or without a connection are lost silently.
 */
export async function deliverMessages(
  database: Database,
  topics: Topics,
  { eventsPerSecond, connectMs = 250 }: DeliveryOptions = {},
) {
  const isWithinRate = limitTo(eventsPerSecond);
  // Snapshot of the last read. The next one reads the rows that have become visible since then,
  // including rows that were written earlier and committed later.
  let seen = await currentSnapshot(database);
  let isConnected = connectMs === 0;
  let connecting: Promise<void> | undefined;
  let wasBroken = false;
  let isDue = false;
  let isReading = false;
  let isOver = false;

  const deliver = async () => {
    isDue = true;
    if (isReading) return;
    isReading = true;
    while (isDue && !isOver) {
      isDue = false;
      try {
        const messages = await readSince(database, seen);
        seen = messages[0]?.snapshot ?? seen;
        const isHeard = isConnected && !wasBroken;
        wasBroken = false;
        for (const message of messages) if (isHeard && isWithinRate()) broadcast(topics, message);
      } catch {
        // The database is temporarily unavailable.
        isDue = true;
        await sleep(200);
      }
    }
    isReading = false;
  };

  /** Resolves when messages that are sent from then on will be delivered. */
  const connect = async () => {
    connecting ??= sleep(connectMs).then(() => {
      isConnected = true;
    });
    if (!isConnected) await connecting;
  };

  const stopListening = await database.listen('realtime_messages', deliver, () => {
    wasBroken = true;
    isConnected = connectMs === 0;
    connecting = undefined;
    void connect();
    return deliver();
  });
  removeOldMessages(database);
  const cleaning = setInterval(() => removeOldMessages(database), HOUR_MS);
  return {
    connect,
    async stop() {
      isOver = true;
      clearInterval(cleaning);
      await stopListening();
    },
  };
}

/** Returns a function that reports whether `count` more events are allowed, and counts them. */
export function limitTo(eventsPerSecond?: number) {
  if (eventsPerSecond === undefined) return () => true;
  const times: number[] = [];
  return (count = 1) => {
    const now = Date.now();
    while (times[0] && times[0] < now - MINUTE_MS) times.shift();
    if (times.length + count > 60 * eventsPerSecond) return false;
    for (let n = 0; n < count; n++) times.push(now);
    return true;
  };
}

interface Message {
  topic: string;
  event: string;
  payload: unknown;
  snapshot: string;
}

const currentSnapshot = (database: Database) =>
  database.asOwner(async (query) => {
    const [row] = await query<{ seen: string }>('select pg_current_snapshot()::text as seen');
    return row?.seen;
  });

const readSince = (database: Database, snapshot: string | undefined) =>
  database.asOwner((query) =>
    query<Message>(
      `select topic, event, payload, pg_current_snapshot()::text as snapshot
       from realtime.messages
       where transaction >= pg_snapshot_xmin($1) and not pg_visible_in_snapshot(transaction, $1)
         and private and extension = 'broadcast'
       order by ordinal`,
      [snapshot],
    ),
  );

function broadcast(topics: Topics, { topic, event, payload }: Message) {
  try {
    topics.broadcast(topic, event, payload);
  } catch (error) {
    // For example, it is nested too deeply for JSON. Continue with the next message.
    console.error('[Realtime] A message was not delivered:', topic, event, error);
  }
}

async function removeOldMessages(database: Database) {
  try {
    await database.asOwner((query) =>
      query(`delete from realtime.messages where inserted_at < now() - interval '3 days'`),
    );
  } catch {
    // Retried after an hour.
  }
}
