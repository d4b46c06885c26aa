import type { Connection, Value } from '@/platform/storage/database';
import type { MessageRecord } from './messageRecord';

export interface MessageRow {
  id: string;
  conversation_id: string;
  sender_device_id: string;
  sender_user_id: string;
  sender_name: string | null;
  content: string | null;
  message_type: MessageRecord['messageType'];
  media_json: string | null;
  ext_json: string | null;
  reply_to_id: string | null;
  reply_preview: string | null;
  reactions_json: string | null;
  status: MessageRecord['status'];
  is_own: number;
  created_at: string;
  expires_at: string | null;
  deleted_at: string | null;
  edited_at: string | null;
  revoked_at: string | null;
  forward_count: number | null;
  /** Only in queries that begin with `MESSAGE_SELECT`. */
  starred?: number | null;
}

/** Selects messages as `m` with their stars as `s`. Append conditions, order and limit. */
export const MESSAGE_SELECT = `
  SELECT m.*, s.starred
  FROM messages m
  LEFT JOIN message_stars s ON s.message_id = m.id AND s.starred = 1
`;

/** For a message `m` that is neither deleted nor expired. The parameter is the current time. */
export const IS_LIVE = 'm.deleted_at IS NULL AND (m.expires_at IS NULL OR m.expires_at > ?)';

/** Also finds messages that are deleted or have expired. */
export async function readMessage(
  connection: Connection,
  id: string,
): Promise<MessageRecord | null> {
  const row = await connection.first<MessageRow>(`${MESSAGE_SELECT} WHERE m.id = ?`, [id]);
  return row && rowToMessage(row);
}

/** A message that is stored again keeps its star and whether it was read. */
export const SAVE_MESSAGE = `
  INSERT INTO messages (
    id, conversation_id, sender_device_id, sender_user_id, sender_name, content, message_type,
    media_json, ext_json, reply_to_id, reply_preview, reactions_json, status, is_own, created_at,
    expires_at, deleted_at, edited_at, revoked_at, forward_count
  )
  VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
  ON CONFLICT (id) DO UPDATE SET
    conversation_id = excluded.conversation_id,
    sender_device_id = excluded.sender_device_id,
    sender_user_id = excluded.sender_user_id,
    sender_name = excluded.sender_name,
    content = excluded.content,
    message_type = excluded.message_type,
    media_json = excluded.media_json,
    ext_json = excluded.ext_json,
    reply_to_id = excluded.reply_to_id,
    reply_preview = excluded.reply_preview,
    reactions_json = excluded.reactions_json,
    status = excluded.status,
    is_own = excluded.is_own,
    created_at = excluded.created_at,
    expires_at = excluded.expires_at,
    deleted_at = excluded.deleted_at,
    edited_at = excluded.edited_at,
    revoked_at = excluded.revoked_at,
    forward_count = excluded.forward_count
`;

/** Values for `SAVE_MESSAGE`, in its order. */
export const messageValues = (message: MessageRecord): Value[] => [
  message.id,
  message.conversationId,
  message.senderDeviceId,
  message.senderUserId,
  message.senderName ?? null,
  message.content ?? null,
  message.messageType,
  toJson(message.media),
  toJson(message.ext),
  message.replyToMessageId,
  message.replyPreview,
  toJson(message.reactions),
  message.status,
  message.isOwn ? 1 : 0,
  message.createdAt,
  message.expiresAt,
  message.deletedAt,
  message.editedAt,
  message.revokedAt,
  message.forwardCount ?? null,
];

/** Throws if media or reactions are not valid JSON. Leaves out an `ext` that can't be read. */
export function rowToMessage(row: MessageRow): MessageRecord {
  return {
    id: row.id,
    conversationId: row.conversation_id,
    senderDeviceId: row.sender_device_id,
    senderUserId: row.sender_user_id,
    senderName: row.sender_name ?? undefined,
    content: row.content ?? undefined,
    messageType: row.message_type,
    media: row.media_json ? JSON.parse(row.media_json) : undefined,
    ext: readExt(row.ext_json),
    replyToMessageId: row.reply_to_id,
    replyPreview: row.reply_preview,
    reactions: row.reactions_json ? JSON.parse(row.reactions_json) : [],
    status: row.status,
    isOwn: row.is_own === 1,
    createdAt: row.created_at,
    expiresAt: row.expires_at,
    deletedAt: row.deleted_at,
    editedAt: row.edited_at,
    revokedAt: row.revoked_at,
    forwardCount: row.forward_count || undefined,
    starred: row.starred === 1 ? true : undefined,
  };
}

const toJson = (value: unknown): string | null => (value ? JSON.stringify(value) : null);

function readExt(json: string | null): MessageRecord['ext'] {
  if (!json) return undefined;
  try {
    return JSON.parse(json);
  } catch {
    // The message stays readable without its card.
    return undefined;
  }
}
