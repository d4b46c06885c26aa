import type { SessionSnapshot } from '@/core/auth/session';
import { isServerTimeKnown, serverNow } from '@/core/serverClock';
import { useScreenProtectionStore } from '@/core/settings/screenProtection';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import { databaseService, SAVE_TIMER } from '@/core/storage/databaseService';
import { readClearingTimes } from '@/core/storage/knownHistory';
import type { MessageRecord, ServerMessageRow } from '@/core/storage/messageRecord';
import { readMessage } from '@/core/storage/messageRows';
import { mediaRepository } from '@/media/mediaRepository';
import type { Connection } from '@/platform/storage/database';
import { isControlPayload } from '../cards/extensionPayload';
import {
  contentFor,
  isVisiblePayload,
  noticeText,
  type VisiblePayload,
} from '../format/messageContent';
import { isDeleted, isUnsent } from '../format/messageFlags';
import { quoteOf } from '../format/messagePreview';
import { type MessagePayload, resendableInner, targetOf } from '../format/payload';
import { toMillis } from '../format/times';
import { takeBack } from '../sending/deleteRow';
import { noteResendRequest } from '../sending/resendAnswers';
import { applyIncomingEdit, applyPendingEdits } from '../stored/applyEdits';
import {
  applyExtensionControl,
  applyIncomingReaction,
  dropHopelessUpdates,
  withEarlierUpdates,
} from '../stored/applyUpdates';
import {
  confirmSent,
  isLatest,
  markRead,
  revoke,
  saveMessage,
  saveMessages,
  updateQuotes,
} from '../stored/messageTable';
import { keepNewerPayload, limitNewerPayloads } from '../stored/newerPayloads';

/** Names of the people in a conversation, by user id. */
export type MemberNames = ReadonlyMap<string, string>;

/** The result of storing one row from the backend. */
export type ApplyResult =
  | { kind: 'message'; message: MessageRecord }
  /** Reactions, votes, answers or the state of a payment have changed. */
  | { kind: 'reaction'; target: MessageRecord }
  | { kind: 'edited'; target: MessageRecord }
  /** Without a tombstone, the message disappears from the chat. */
  | { kind: 'deleted'; id: string; tombstone?: MessageRecord }
  | { kind: 'ignored' };

/** A decrypted row. It has a payload, the reason why it could not be read, or neither. */
export interface ReceivedRow {
  row: ServerMessageRow;
  payload?: MessagePayload;
  failure?: string;
  /** The decrypted text, if this version of the app can't read it. */
  newerPayload?: string;
  /** The key is gone, but the sender can send the message again. */
  isLost?: boolean;
  /** The message was not encrypted for this device. */
  isForOthers?: boolean;
}

/** One transaction in which rows are stored. */
export interface Receiving {
  connection: Connection;
  session: SessionSnapshot;
  names: MemberNames;
  /** Steps to run after the transaction. Each runs once, even if several rows add it. */
  afterwards: Set<() => unknown>;
}

const IGNORED: ApplyResult = { kind: 'ignored' };

/** Runs `work` in one transaction, and the steps that it has added after that. */
export async function receive<Result>(
  session: SessionSnapshot,
  database: AccountDatabase,
  names: MemberNames,
  work: (receiving: Receiving) => Promise<Result>,
): Promise<Result> {
  const afterwards: Receiving['afterwards'] = new Set();
  const result = await database.transaction((connection) =>
    work({ connection, session, names, afterwards }),
  );
  for (const step of afterwards) step();
  return result;
}

/**
 * Stores rows of any conversations, which must be sorted with the oldest first. Returns the result
 * of each.
 */
export async function storeRows(
  receiving: Receiving,
  received: ReceivedRow[],
): Promise<ApplyResult[]> {
  const { connection } = receiving;
  const conversationIds = conversationsOf(received);
  const clearedAt = await readClearingTimes(connection, conversationIds);
  const entangled = await readEntangled(connection, received);
  const results: ApplyResult[] = [];
  /** Most rows only need an insert, so they are collected for a single statement. */
  const plain: MessageRecord[] = [];
  for (const each of received) {
    const { row, payload } = each;
    const isCleared = row.created_at <= (clearedAt.get(row.conversation_id) ?? '');
    if (isCleared || hasExpired(row.expires_at)) results.push(IGNORED);
    else if (payload && isPlain(row, payload) && !entangled.has(row.id)) {
      const message = withContent(messageFrom(receiving, row), payload);
      plain.push(message);
      results.push({ kind: 'message', message });
    } else {
      await saveMessages(connection, plain.splice(0));
      results.push(await storeRow(receiving, each));
    }
  }
  await saveMessages(connection, plain);
  await markRead(connection, conversationIds);
  const waiting = received.filter(
    ({ payload }, index) => results[index] === IGNORED && payload && targetOf(payload),
  );
  for (const id of conversationsOf(waiting)) await dropHopelessUpdates(connection, id);
  const newer = received.filter(({ newerPayload }) => newerPayload);
  if (newer.length > 0)
    await limitNewerPayloads(
      connection,
      newer.map(({ row }) => row.sender_user_id),
    );
  return results;
}

const conversationsOf = (received: ReceivedRow[]): string[] => [
  ...new Set(received.map(({ row }) => row.conversation_id)),
];

/** Rows of these kinds are never shown in a chat, not even when they cannot be read. */
export const isHidden = ({ message_type: type }: ServerMessageRow): boolean =>
  type === 'reaction' || type === 'control';

/**
 * An invalid time such as "infinity" counts as expired. Valid times are ignored until the server's
 * time is known, because a wrong device clock would lose messages.
 */
const hasExpired = (expiresAt: string | null): boolean =>
  expiresAt !== null && !(toMillis(expiresAt) > (isServerTimeKnown() ? serverNow() : 0));

const isPlain = (row: ServerMessageRow, payload: MessagePayload): payload is VisiblePayload =>
  (row.message_type === 'text' || row.message_type === 'media') &&
  isVisiblePayload(payload) &&
  !row.deleted_at &&
  !row.reply_to_message_id;

/** The ids of those rows that are stored already, or that edits and other changes refer to. */
async function readEntangled(connection: Connection, received: ReceivedRow[]) {
  const known = await connection.all<{ id: string }>(
    `SELECT value AS id FROM json_each(?)
    WHERE EXISTS (SELECT 1 FROM messages WHERE id = value)
      OR EXISTS (SELECT 1 FROM message_edits WHERE target_id = value)
      OR EXISTS (SELECT 1 FROM message_updates WHERE target_id = value)`,
    [JSON.stringify(received.map(({ row }) => row.id))],
  );
  const targets = received.flatMap(({ payload }) => (payload && targetOf(payload)) ?? []);
  return new Set([...known.map(({ id }) => id), ...targets]);
}

async function storeRow(
  receiving: Receiving,
  { row, payload, failure, newerPayload }: ReceivedRow,
): Promise<ApplyResult> {
  const { connection, session } = receiving;
  const stored = await readMessage(connection, row.id);
  if (stored && !isSameMessage(stored, row)) return IGNORED;
  if (row.deleted_at) {
    if (!stored) return storeTombstone(receiving, row, row.deleted_at);
    await confirmSent(connection, row.id, row);
    return revokeMessage(receiving, stored, row.deleted_at);
  }
  if (stored && (stored.messageType !== 'unavailable' || isDeleted(stored)))
    return confirm(receiving, row, stored, payload);

  if (!payload) {
    if (newerPayload)
      await keepNewerPayload(connection, row, messageFrom(receiving, row).senderName, newerPayload);
    if (!failure || isHidden(row)) return IGNORED;
    const message = { ...messageFrom(receiving, row), content: failure };
    await saveMessage(connection, message);
    return { kind: 'message', message };
  }
  if (payload.t === 'resend_req') {
    await noteResendRequest(connection, session, row, payload.ids);
    return IGNORED;
  }
  if (payload.t === 'resend') return storeResend(receiving, row, payload);
  if (payload.t === 'edit') {
    const target = await applyIncomingEdit(connection, row, payload);
    return target ? { kind: 'edited', target } : IGNORED;
  }
  if (payload.t === 'reaction' || isControlPayload(payload)) {
    const target = await (payload.t === 'reaction'
      ? applyIncomingReaction(connection, row, payload)
      : applyExtensionControl(connection, row, payload));
    return target ? { kind: 'reaction', target } : IGNORED;
  }
  return { kind: 'message', message: await storeContent(receiving, row, payload) };
}

/**
 * Compares more than the id. After an account is deleted, somebody could reuse its message ids on
 * purpose.
 */
export const isSameMessage = (
  stored: MessageRecord,
  row: Pick<ServerMessageRow, 'conversation_id' | 'sender_user_id'>,
): boolean =>
  stored.conversationId === row.conversation_id && stored.senderUserId === row.sender_user_id;

const emptyLog = () => databaseService.emptyLog();

/** Deletes a stored message for everyone. Its tombstone keeps its place in the chat. */
export async function revokeMessage(
  { connection, afterwards }: Receiving,
  { id, media, revokedAt, deletedAt }: MessageRecord,
  at: string,
): Promise<Extract<ApplyResult, { kind: 'deleted' }>> {
  if (!revokedAt) await revoke(connection, id, at);
  afterwards.add(emptyLog);
  if (media) afterwards.add(() => mediaRepository.evict(media));
  const tombstone = deletedAt ? null : await readMessage(connection, id);
  return { kind: 'deleted', id, tombstone: tombstone ?? undefined };
}

/** Applies a notice that changes a setting of the chat. The last one in the server's order wins. */
export async function applySetting(
  { connection, afterwards }: Pick<Receiving, 'connection' | 'afterwards'>,
  row: Pick<ServerMessageRow, 'conversation_id' | 'created_at'>,
  payload: MessagePayload,
): Promise<void> {
  if (payload.t !== 'timer' && payload.t !== 'screen') return;
  const { conversation_id: conversationId, created_at: at } = row;
  if (!(await isLatest(connection, `${payload.t}:${conversationId}`, at))) return;
  if (payload.t === 'timer') await connection.run(SAVE_TIMER, [conversationId, payload.seconds]);
  else afterwards.add(() => useScreenProtectionStore.getState().set(conversationId, payload.on));
}

/** Stores a message that was deleted before it arrived. Hidden messages leave no tombstone. */
async function storeTombstone(
  receiving: Receiving,
  row: ServerMessageRow,
  revokedAt: string,
): Promise<ApplyResult> {
  const { id } = row;
  if (row.message_type !== 'text' && row.message_type !== 'media') return { kind: 'deleted', id };
  const message = messageFrom(receiving, row);
  const tombstone = { ...message, messageType: 'text' as const, expiresAt: null, revokedAt };
  await saveMessage(receiving.connection, tombstone);
  // Also removes edits that arrived before the message, because they contain its text.
  await revoke(receiving.connection, id, revokedAt);
  receiving.afterwards.add(emptyLog);
  return { kind: 'deleted', id, tombstone };
}

/**
 * Handles a message that is stored already. For an own one, this can be the first proof that it was
 * sent.
 */
async function confirm(
  receiving: Receiving,
  row: ServerMessageRow,
  stored: MessageRecord,
  payload?: MessagePayload,
): Promise<ApplyResult> {
  let message = stored;
  if (isUnsent(stored)) {
    if (stored.deletedAt) receiving.afterwards.add(() => takeBack(row.id));
    await confirmSent(receiving.connection, row.id, row);
    if (payload) await applySetting(receiving, row, payload);
    message = { ...stored, status: 'sent', createdAt: row.created_at, expiresAt: row.expires_at };
  }
  return stored.deletedAt ? IGNORED : { kind: 'message', message };
}

/** Returns the unreadable message that is sent again. Only its own sender can replace it. */
export async function resendTarget(
  connection: Connection,
  row: ServerMessageRow,
  id: string,
): Promise<MessageRecord | null> {
  const message = await readMessage(connection, id);
  const isWaiting = message?.messageType === 'unavailable' && !isDeleted(message);
  return isWaiting && isSameMessage(message, row) ? message : null;
}

/** Replaces a message that could not be read. */
async function storeResend(
  receiving: Receiving,
  row: ServerMessageRow,
  { of, ps }: Extract<MessagePayload, { t: 'resend' }>,
): Promise<ApplyResult> {
  const unread = await resendTarget(receiving.connection, row, of);
  const payload = resendableInner(ps);
  if (!unread || !payload || !isVisiblePayload(payload)) return IGNORED;
  const target = await storeContent(
    receiving,
    {
      ...row,
      id: unread.id,
      sender_device_id: unread.senderDeviceId,
      created_at: unread.createdAt,
      expires_at: unread.expiresAt,
      reply_to_message_id: unread.replyToMessageId,
    },
    payload,
  );
  return { kind: 'edited', target };
}

async function storeContent(
  receiving: Receiving,
  row: ServerMessageRow,
  payload: VisiblePayload,
): Promise<MessageRecord> {
  const { connection } = receiving;
  const message = await withEarlierUpdates(connection, {
    ...withContent(messageFrom(receiving, row), payload),
    replyPreview: await readReplyPreview(connection, row),
  });
  await saveMessage(connection, message);
  await applySetting(receiving, row, payload);
  const edited = await applyPendingEdits(connection, message);
  // Replies to the message may have arrived while it could not be read.
  await updateQuotes(connection, edited, quoteOf(edited));
  return edited;
}

function withContent(
  base: MessageRecord & { senderName: string },
  payload: VisiblePayload,
): MessageRecord {
  const { type, content, media, ext } = contentFor(payload);
  return {
    ...base,
    messageType: type,
    content: noticeText(payload, base) ?? content,
    media,
    ext,
    forwardCount: 'fwd' in payload ? payload.fwd : undefined,
  };
}

/** The fields that are known without the content. */
function messageFrom(
  { session, names }: Receiving,
  row: ServerMessageRow,
): MessageRecord & { senderName: string } {
  const isOwn = row.sender_user_id === session.userId;
  return {
    id: row.id,
    conversationId: row.conversation_id,
    senderDeviceId: row.sender_device_id,
    senderUserId: row.sender_user_id,
    senderName: isOwn ? 'You' : (names.get(row.sender_user_id) ?? 'Unknown'),
    messageType: 'unavailable',
    replyToMessageId: row.reply_to_message_id,
    replyPreview: null,
    reactions: [],
    status: isOwn ? 'sent' : 'delivered',
    isOwn,
    createdAt: row.created_at,
    expiresAt: row.expires_at,
    deletedAt: null,
    editedAt: null,
    revokedAt: null,
  };
}

async function readReplyPreview(
  connection: Connection,
  row: ServerMessageRow,
): Promise<string | null> {
  const { reply_to_message_id: id, conversation_id: conversationId } = row;
  const message = id === null ? null : await readMessage(connection, id);
  return message?.conversationId === conversationId ? quoteOf(message) : null;
}
