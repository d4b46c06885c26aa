import type { Connection } from '@/platform/storage/database';

/**
 * Something that must still be sent to others. It is stored in the same transaction as the reason
 * for it, and stays until it is sent, even after a lost connection or the end of the app.
 */
export interface Owed {
  kind: 'delivered' | 'read' | 'resend request' | 'resend answer';
  conversationId: string;
  /** The time up to which a receipt applies, or the id of the message to send again. */
  subject: string;
  /** The recipient. Empty for receipts. */
  userId: string;
}

export async function owe(connection: Connection, owed: Owed[]): Promise<void> {
  if (owed.length > 0)
    await connection.runMany(
      'INSERT OR IGNORE INTO owed (kind, conversation_id, subject, user_id) VALUES (?, ?, ?, ?)',
      owed.map(valuesOf),
    );
}

/** In the order in which they were stored. */
export const readOwed = (connection: Connection, ...kinds: Owed['kind'][]): Promise<Owed[]> =>
  connection.all<Owed>(
    `SELECT kind, conversation_id AS conversationId, subject, user_id AS userId FROM owed
    WHERE kind IN (SELECT value FROM json_each(?)) ORDER BY rowid`,
    [JSON.stringify(kinds)],
  );

export async function settle(connection: Connection, owed: Owed[]): Promise<void> {
  await connection.run(
    `DELETE FROM owed WHERE (kind, conversation_id, subject, user_id) IN (
      SELECT value ->> 0, value ->> 1, value ->> 2, value ->> 3 FROM json_each(?)
    )`,
    [JSON.stringify(owed.map(valuesOf))],
  );
}

const valuesOf = ({ kind, conversationId, subject, userId }: Owed) => [
  kind,
  conversationId,
  subject,
  userId,
];
