import { setTimeout as sleep } from 'node:timers/promises';
import type { Database } from './database.ts';
import type { Topics } from './realtimeTopics.ts';

export interface DeliveryOptions {
  /** What SQL may announce, averaged over a minute. Any number when left out: tests come in floods. */
  eventsPerSecond?: number;
  /** How many may be told each second of who is present, averaged and any number likewise. */
  presencesPerSecond?: number;
  /** How long the service connects to the database: for the first topic, and after a break. */
  connectMs?: number;
  /** How long a topic then takes to say so. Each finds out for itself, in any order. */
  readyMs?(topic: string): number;
}

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

/**
 * Passes on what is committed to `realtime.messages`: each row once, in order. As on the hosted
 * service, what comes beyond the rate or while there is no connection is lost, without a word.
 */
export async function deliverMessages(
  database: Database,
  topics: Topics,
  { eventsPerSecond, connectMs = 250 }: DeliveryOptions = {},
) {
  const isWithinRate = limitTo(eventsPerSecond);
  // What the last reading could see. The next one takes what has become visible since then, also
  // what was written earlier and committed later.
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
        // The database is away for a moment.
        isDue = true;
        await sleep(200);
      }
    }
    isReading = false;
  };

  /** Settles when what is announced from then on is heard. */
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

/** Tells whether so many more are let through. */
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
    // Nested too deeply to be written, for one. It must not keep back what follows.
    console.error('[Realtime] A message was not delivered:', topic, event, error);
  }
}

async function removeOldMessages(database: Database) {
  try {
    await database.asOwner((query) =>
      query(`delete from realtime.messages where inserted_at < now() - interval '3 days'`),
    );
  } catch {
    // The next hour tries again.
  }
}
