import type { MessageRecord, Reaction, ServerMessageRow } from '@/core/storage/messageRecord';
import type { Connection } from '@/platform/database';
import { applyControl, applyEarlierControls } from './extensions/controls';
import { type ControlPayload, isControlPayload } from './extensions/extensionPayload';
import { applyReaction } from './messageContent';
import { isDeleted } from './messageState';
import { readMessage } from './messageTable';
import type { MessagePayload } from './payload';

type ReactionPayload = Extract<MessagePayload, { t: 'reaction' }>;

/** What the server vouches for about the message that brought a change. */
export type Origin = Pick<
  ServerMessageRow,
  'id' | 'conversation_id' | 'sender_user_id' | 'created_at'
>;

interface Update {
  payload: ReactionPayload | ControlPayload;
  actorId: string;
  at: string;
}

/**
 * Somebody has reacted. All of this runs inside a transaction, so changes of one message come one
 * after another. Null when nothing changes, or not yet: then it waits for its message.
 */
export async function applyIncomingReaction(
  connection: Connection,
  origin: Origin,
  payload: ReactionPayload,
): Promise<MessageRecord | null> {
  const target = await logUpdate(connection, origin, payload);
  if (!target) return null;
  const { sender_user_id: actorId, created_at: at } = origin;
  const isOutdated = (await readUpdates(connection, target)).some(
    (other) => other.payload.t === 'reaction' && other.actorId === actorId && other.at > at,
  );
  if (isOutdated) return null;
  const reactions = applyReaction(target.reactions, actorId, payload.emoji);
  await connection.run('UPDATE messages SET reactions_json = ? WHERE id = ?', [
    reactions.length > 0 ? JSON.stringify(reactions) : null,
    target.id,
  ]);
  return { ...target, reactions };
}

/** Somebody has voted, answered an invitation or changed a payment. */
export async function applyExtensionControl(
  connection: Connection,
  origin: Origin,
  control: ControlPayload,
): Promise<MessageRecord | null> {
  const target = await logUpdate(connection, origin, control);
  const ext =
    target &&
    applyControl(target, {
      control,
      conversationId: origin.conversation_id,
      actorId: origin.sender_user_id,
      at: origin.created_at,
    });
  if (!ext) return null;
  const json = JSON.stringify(ext);
  await connection.run('UPDATE messages SET ext_json = ? WHERE id = ?', [json, target.id]);
  return { ...target, ext };
}

/** A new message as it is after all that has come before it. */
export async function withEarlierUpdates(
  connection: Connection,
  message: MessageRecord,
): Promise<MessageRecord> {
  const updates = await readUpdates(connection, message);
  if (updates.length === 0) return message;
  return {
    ...message,
    reactions: updates.reduce(react, message.reactions),
    ext: message.ext && finalizeExtensionMessage(message, message.ext, updates),
  };
}

function finalizeExtensionMessage(
  message: MessageRecord,
  ext: NonNullable<MessageRecord['ext']>,
  updates: Update[],
) {
  const controls = updates.flatMap(({ payload, actorId, at }) =>
    isControlPayload(payload)
      ? [{ control: payload, conversationId: message.conversationId, actorId, at }]
      : [],
  );
  return applyEarlierControls({ ...message, ext }, controls);
}

const react = (reactions: Reaction[], { payload, actorId }: Update): Reaction[] =>
  payload.t === 'reaction' ? applyReaction(reactions, actorId, payload.emoji) : reactions;

/**
 * Each change is noted once, however often it is read. Gives the message that it changes; null when
 * it had its effect before, or its message is not here or deleted.
 */
async function logUpdate(
  connection: Connection,
  origin: Origin,
  payload: ReactionPayload | ControlPayload,
): Promise<MessageRecord | null> {
  const changes = await connection.run(
    'INSERT OR IGNORE INTO message_updates VALUES (?, ?, ?, ?, ?, ?)',
    [
      origin.id,
      payload.target,
      origin.conversation_id,
      origin.sender_user_id,
      origin.created_at,
      JSON.stringify(payload),
    ],
  );
  const target = changes > 0 ? await readMessage(connection, payload.target) : null;
  const isHere = target && !isDeleted(target) && target.conversationId === origin.conversation_id;
  return isHere ? target : null;
}

/** The oldest first. */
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
