/*
 * Stores edits in `message_edits` and puts the text of the newest one into the message's own row.
 * An incoming edit without a readable message is stored with no previous text and waits there
 * until `applyPendingEdits` runs for that message. Otherwise it is checked, recorded and applied
 * in one go. Both paths end in `applyEdit`, and both keep the text from before the first edit in
 * the edit rows.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';
import { readMessage } from '@/core/storage/messageRows';
import type { Connection } from '@/platform/storage/database';
import type { EditPayload } from '../format/payload';
import {
  isIncomingEditValid,
  isNewerEdit,
  type MessageEdit,
  settleEarlyEdits,
} from '../rules/editRules';
import type { Origin } from './applyUpdates';

/**
 * Returns the edited message. Null when nothing changes, or while the edit waits for its message.
 */
export async function applyIncomingEdit(
  connection: Connection,
  origin: Origin,
  { targetId, newText }: Pick<EditPayload, 'targetId' | 'newText'>,
): Promise<MessageRecord | null> {
  const stored = await readMessage(connection, targetId);
  // An unreadable message may still be sent again, so its edits wait.
  const target = stored?.messageType === 'unavailable' ? null : stored;
  // Id, sender and time come from the server's row, so the payload decides only the target and the
  // text.
  const edit: MessageEdit = {
    id: origin.id,
    targetId,
    conversationId: origin.conversation_id,
    senderUserId: origin.sender_user_id,
    previousText: null,
    newText,
    editedAt: origin.created_at,
  };
  if (!target) {
    await recordEdit(connection, edit);
    return null;
  }
  if (!isIncomingEditValid(target, { ...edit, createdAt: edit.editedAt })) return null;

  // If the message was edited at 10:05 and an edit from 10:03 arrives late, this is false. That
  // edit joins the history, but the text from 10:05 stays.
  const isNewest = isNewerEdit(target.editedAt, edit.editedAt);
  // For a late edit, the current content already comes from a newer one, so the original text is
  // read from the oldest row. This has to happen before `recordEdit`, because the late edit could
  // become the oldest row itself.
  const previousText = isNewest
    ? (target.content ?? '')
    : await readOriginalText(connection, targetId);
  const isNew = await recordEdit(connection, { ...edit, previousText });
  return isNew && isNewest ? applyEdit(connection, target, edit) : null;
}

/** Applies the edits that arrived before this message was stored. */
export async function applyPendingEdits(
  connection: Connection,
  message: MessageRecord,
): Promise<MessageRecord> {
  const edits = await readEdits(connection, message.id);
  if (edits.length === 0) return message;
  const { refused, first, latest } = settleEarlyEdits(message, edits);
  // Refused edits must leave the table, or `readEdits` would go on returning them as history.
  for (const { id } of refused)
    await connection.run('DELETE FROM message_edits WHERE id = ?', [id]);
  // A previous text that is already stored is kept. Empty content becomes '' so that null still
  // means "not known yet".
  if (first)
    await connection.run(
      'UPDATE message_edits SET previous_text = ? WHERE id = ? AND previous_text IS NULL',
      [message.content ?? '', first.id],
    );
  return latest ? applyEdit(connection, message, latest) : message;
}

/** The stored edits of a message, with the oldest first. */
export const readEdits = (connection: Connection, targetId: string): Promise<MessageEdit[]> =>
  connection.all<MessageEdit>(
    `SELECT id, target_id AS targetId, conversation_id AS conversationId,
      sender_user_id AS senderUserId, previous_text AS previousText, new_text AS newText,
      edited_at AS editedAt
    FROM message_edits WHERE target_id = ? ORDER BY edited_at`,
    [targetId],
  );

/** Returns false if the edit was stored before. */
async function recordEdit(connection: Connection, edit: MessageEdit): Promise<boolean> {
  const changes = await connection.run(
    `INSERT OR IGNORE INTO message_edits (
      id, target_id, conversation_id, sender_user_id, previous_text, new_text, edited_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?)`,
    [
      edit.id,
      edit.targetId,
      edit.conversationId,
      edit.senderUserId,
      edit.previousText,
      edit.newText,
      edit.editedAt,
    ],
  );
  // An ignored insert changes no row, so an edit that is received twice gives 0 here and is not
  // applied again.
  return changes > 0;
}

/**
 * The update doesn't compare times, so callers must pass only an edit that they found to be the
 * newest.
 */
async function applyEdit(
  connection: Connection,
  message: MessageRecord,
  { newText: content, editedAt }: MessageEdit,
): Promise<MessageRecord> {
  await connection.run('UPDATE messages SET content = ?, edited_at = ? WHERE id = ?', [
    content,
    editedAt,
    message.id,
  ]);
  return { ...message, content, editedAt };
}

/** The text of the message before its first edit. */
async function readOriginalText(connection: Connection, targetId: string): Promise<string | null> {
  const [first] = await readEdits(connection, targetId);
  return first?.previousText ?? null;
}
