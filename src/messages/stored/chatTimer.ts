import type { Connection } from '@/platform/storage/database';

/** A chat's timer from the backend, and the time when this account joined the chat. */
export interface ToldTimer {
  conversationId: string;
  seconds: number;
  joinedAt: string;
}

/** Uses the backend's timers only where this device has read no notice since the person joined. */
export async function adoptTimers(connection: Connection, timers: ToldTimer[]): Promise<void> {
  await connection.run(
    `REPLACE INTO conversation_settings (conversation_id, timer_seconds)
    SELECT told.value ->> 'conversationId', told.value ->> 'seconds' FROM json_each(?) AS told
    WHERE NOT EXISTS (
      SELECT 1 FROM sync_state notice
      WHERE notice.key = 'timer:' || (told.value ->> 'conversationId')
        AND notice.value >= told.value ->> 'joinedAt'
    )`,
    [JSON.stringify(timers)],
  );
}

/** Called after a notice that could not be read, because it may have changed the timer. */
export async function doubtTimer(connection: Connection, conversationId: string): Promise<void> {
  await connection.run('DELETE FROM sync_state WHERE key = ?', [`timer:${conversationId}`]);
}
