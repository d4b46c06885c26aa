import type { ServerMessageRow } from '@/core/storage/messageRecord';
import type { Connection } from '@/platform/storage/database';
import { appVersion } from '@/platform/system/device';
import { isMessageId, isObject, readJson } from '../format/untrusted';

type KeptColumns =
  | 'id'
  | 'conversation_id'
  | 'sender_device_id'
  | 'sender_user_id'
  | 'message_type'
  | 'reply_to_message_id'
  | 'created_at'
  | 'expires_at';

/** A decrypted payload of a kind that only a newer version of the app knows. */
export interface NewerPayload extends Pick<ServerMessageRow, KeptColumns> {
  sender_name: string | null;
  payload: string;
}

/**
 * The most characters for each sender. Otherwise a stranger could fill the phone with invisible
 * messages.
 */
const MAX_LENGTH = 10_000_000;
/** Characters that are counted for each row in addition to its payload. */
const ROW_LENGTH = 1000;

/** Stores a payload until an update can read it. */
export async function keepNewerPayload(
  connection: Connection,
  row: ServerMessageRow,
  senderName: string,
  payload: string,
): Promise<void> {
  const fields = readJson(payload);
  if (!isObject(fields)) return;
  const { target, targetId, of } = fields;
  await connection.run(
    `INSERT OR IGNORE INTO newer_payloads (
      id, target_id, conversation_id, sender_device_id, sender_user_id, sender_name, message_type,
      reply_to_message_id, created_at, expires_at, app_version, payload
    ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      row.id,
      [target, targetId, of].find(isMessageId) ?? row.id,
      row.conversation_id,
      row.sender_device_id,
      row.sender_user_id,
      senderName,
      row.message_type,
      row.reply_to_message_id,
      row.created_at,
      row.expires_at,
      appVersion,
      payload,
    ],
  );
}

/**
 * Drops the oldest payloads of these senders above the limit, and changes of messages that are
 * deleted, or missing from a conversation that is known from its beginning.
 */
export async function limitNewerPayloads(connection: Connection, senderIds: string[]) {
  await connection.run(
    `DELETE FROM newer_payloads WHERE id IN (
      SELECT newer.id FROM (
        SELECT id, target_id, conversation_id, sum(length(payload) + ${ROW_LENGTH})
          OVER (PARTITION BY sender_user_id ORDER BY created_at DESC, id) AS total
        FROM newer_payloads WHERE sender_user_id IN (SELECT value FROM json_each(?))
      ) newer
      LEFT JOIN messages target ON target.id = newer.target_id
      LEFT JOIN known_history history ON history.conversation_id = newer.conversation_id
      WHERE total > ${MAX_LENGTH}
        OR coalesce(target.deleted_at, target.revoked_at) IS NOT NULL
        OR target.id IS NULL AND newer.target_id <> newer.id AND history.since = ''
    )`,
    [JSON.stringify(senderIds)],
  );
}

/** Ids of the payloads that this version of the app has not tried to read, the oldest first. */
export async function findUntriedPayloads(connection: Connection): Promise<string[]> {
  const rows = await connection.all<{ id: string }>(
    'SELECT id FROM newer_payloads WHERE app_version <> ? ORDER BY created_at',
    [appVersion],
  );
  return rows.map(({ id }) => id);
}

export const readNewerPayload = (
  connection: Connection,
  id: string,
): Promise<NewerPayload | null> =>
  connection.first<NewerPayload>('SELECT * FROM newer_payloads WHERE id = ?', [id]);

export async function notePayloadTried(connection: Connection, id: string): Promise<void> {
  await connection.run('UPDATE newer_payloads SET app_version = ? WHERE id = ?', [appVersion, id]);
}

export async function removeNewerPayload(connection: Connection, id: string): Promise<void> {
  await connection.run('DELETE FROM newer_payloads WHERE id = ?', [id]);
}

/** Drops the payloads of these messages, and of changes to them. */
export async function forgetNewerPayloads(connection: Connection, ids: string[]): Promise<void> {
  await connection.run(
    'DELETE FROM newer_payloads WHERE target_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(ids)],
  );
}
