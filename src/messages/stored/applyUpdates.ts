import { readKnownHistory } from '@/core/storage/knownHistory';
import type { MessageRecord, Reaction, ServerMessageRow } from '@/core/storage/messageRecord';
import { readMessage } from '@/core/storage/messageRows';
import type { Connection } from '@/platform/storage/database';
import { applyControls } from '../cards/controls';
import { type ControlPayload, isControlPayload } from '../cards/extensionPayload';
import { applyReaction } from '../format/messageContent';
import { isDeleted } from '../format/messageFlags';
import type { MessagePayload } from '../format/payload';

type ReactionPayload = Extract<MessagePayload, { t: 'reaction' }>;

/**
 * The fields of a message with a change that the server guarantees. Its sender cannot fake them.
 */
export type Origin = Pick<
  ServerMessageRow,
  'id' | 'conversation_id' | 'sender_user_id' | 'created_at'
>;

interface Update {
  payload: ReactionPayload | ControlPayload;
  actorId: string;
  at: string;
}

/** A change that has just arrived, with the message that it changes. */
interface Change {
  target: MessageRecord;
  /** The updates to apply to the message now, in the order in which the server received them. */
  updates: Update[];
}

/** The most updates of one sender that wait in a conversation. The same limit applies to edits. */
const MAX_WAITING = 100;

/**
 * Applies a reaction and returns the changed message. Null when nothing changes, or while the
 * reaction waits for its message. Runs inside a transaction, so that changes of one message are
 * applied one after another.
 */
export async function applyIncomingReaction(
  connection: Connection,
  origin: Origin,
  payload: ReactionPayload,
): Promise<MessageRecord | null> {
  const change = await logUpdate(connection, origin, payload);
  if (!change) return null;
  const { target, updates } = change;
  const reactions = updates.reduce(react, target.reactions);
  await connection.run('UPDATE messages SET reactions_json = ? WHERE id = ?', [
    reactions.length > 0 ? JSON.stringify(reactions) : null,
    target.id,
  ]);
  return { ...target, reactions };
}

/** Applies a vote, an answer to an invitation or a change of a payment. */
export async function applyExtensionControl(
  connection: Connection,
  origin: Origin,
  control: ControlPayload,
): Promise<MessageRecord | null> {
  const change = await logUpdate(connection, origin, control);
  if (!change) return null;
  const { target, updates } = change;
  const ext = finalizeExtensionMessage(target, updates);
  if (!ext || ext === target.ext) return null;
  const json = JSON.stringify(ext);
  await connection.run('UPDATE messages SET ext_json = ? WHERE id = ?', [json, target.id]);
  return { ...target, ext };
}

/** Returns a new message with all updates that arrived before it. */
export async function withEarlierUpdates(
  connection: Connection,
  message: MessageRecord,
): Promise<MessageRecord> {
  const updates = await readUpdates(connection, message);
  if (updates.length === 0) return message;
  return {
    ...message,
    reactions: updates.reduce(react, message.reactions),
    ext: finalizeExtensionMessage(message, updates),
  };
}

/**
 * Drops edits and updates whose message can no longer arrive, because it is deleted, or missing
 * from a conversation that is loaded from its beginning. Of the others, only the newest are kept.
 */
export async function dropHopelessUpdates(
  connection: Connection,
  conversationId: string,
): Promise<void> {
  const isWhole = (await readKnownHistory(connection, conversationId))?.since === '';
  for (const [table, sender, time] of [
    ['message_updates', 'actor_id', 'at'],
    ['message_edits', 'sender_user_id', 'edited_at'],
  ])
    await connection.run(
      `DELETE FROM ${table} WHERE id IN (
        SELECT id FROM (
          SELECT u.id, m.id IS NULL AS is_missing,
            coalesce(m.deleted_at, m.revoked_at) IS NOT NULL AS is_deleted,
            row_number() OVER (PARTITION BY u.${sender} ORDER BY u.${time} DESC) AS place
          FROM ${table} u
          LEFT JOIN messages m ON m.id = u.target_id AND m.conversation_id = u.conversation_id
          WHERE u.conversation_id = ? AND (m.id IS NULL OR m.message_type = 'unavailable'
            OR coalesce(m.deleted_at, m.revoked_at) IS NOT NULL)
        )
        WHERE is_deleted OR is_missing AND ? OR place > ?
      )`,
      [conversationId, isWhole ? 1 : 0, MAX_WAITING],
    );
}

function finalizeExtensionMessage(message: MessageRecord, updates: Update[]) {
  const { ext, conversationId } = message;
  const controls = updates.flatMap(({ payload, actorId, at }) =>
    isControlPayload(payload) ? [{ control: payload, conversationId, actorId, at }] : [],
  );
  return ext && applyControls({ ...message, ext }, controls);
}

const react = (reactions: Reaction[], { payload, actorId }: Update): Reaction[] =>
  payload.t === 'reaction' ? applyReaction(reactions, actorId, payload.emoji) : reactions;

/**
 * Stores each change once, however often it is received. Returns null if it was stored before, or
 * if its message is deleted or not on this device.
 */
async function logUpdate(
  connection: Connection,
  origin: Origin,
  payload: Update['payload'],
): Promise<Change | null> {
  const { conversation_id: conversationId, sender_user_id: actorId, created_at: at } = origin;
  const isNew = await connection.run(
    `INSERT OR IGNORE INTO message_updates
      (id, target_id, conversation_id, actor_id, at, payload_json)
    VALUES (?, ?, ?, ?, ?, ?)`,
    [origin.id, payload.target, conversationId, actorId, at, JSON.stringify(payload)],
  );
  const target = isNew ? await readMessage(connection, payload.target) : null;
  if (!target || isDeleted(target) || target.conversationId !== conversationId) return null;

  const later = await connection.first(
    'SELECT 1 FROM message_updates WHERE target_id = ? AND conversation_id = ? AND at > ? LIMIT 1',
    [target.id, conversationId, at],
  );
  // Own changes are stored before earlier ones of others arrive. All updates are applied again
  // then.
  const updates = later ? await readUpdates(connection, target) : [{ payload, actorId, at }];
  return { target, updates };
}

/** The stored updates of a message, with the oldest first. */
async function readUpdates(
  connection: Connection,
  { id, conversationId }: MessageRecord,
): Promise<Update[]> {
  const rows = await connection.all<{ payload: string; actorId: string; at: string }>(
    `SELECT payload_json AS payload, actor_id AS actorId, at FROM message_updates
    WHERE target_id = ? AND conversation_id = ? ORDER BY at`,
    [id, conversationId],
  );
  return rows.map((row) => ({ ...row, payload: JSON.parse(row.payload) }));
}
