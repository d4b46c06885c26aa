import { setTimeout as sleep } from 'node:timers/promises';
import type { Database } from './database.ts';
import type { Topics } from './realtimeTopics.ts';

const HOUR_MS = 3_600_000;

/** Passes on what is committed to `realtime.messages`: each row once, in order. */
export async function deliverMessages(database: Database, topics: Topics) {
  // What the last reading could see. The next one takes what has become visible since then, also
  // what was written earlier and committed later, or committed while nobody listened.
  let seen = await currentSnapshot(database);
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
        for (const message of messages) broadcast(topics, message);
      } catch {
        // The database is away for a moment.
        isDue = true;
        await sleep(200);
      }
    }
    isReading = false;
  };

  const stopListening = await database.listen('realtime_messages', deliver);
  removeOldMessages(database);
  const cleaning = setInterval(() => removeOldMessages(database), HOUR_MS);
  return async () => {
    isOver = true;
    clearInterval(cleaning);
    await stopListening();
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
