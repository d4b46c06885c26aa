import { isSignedIn, type SessionSnapshot } from '@/core/auth/session';
import { generateUUID, isTooFast, supabase } from '@/core/backend';
import { KeyedMutex } from '@/core/keyedMutex';
import { serverNow } from '@/core/serverClock';
import type { MessageRecord, ServerMessageRow } from '@/core/storage/messageRecord';
import { readMessage } from '@/core/storage/messageRows';
import type { Connection } from '@/platform/storage/database';
import { payloadFromMessage } from '../format/messageContent';
import { isDeleted } from '../format/messageFlags';
import type { MessagePayload } from '../format/payload';
import { toMillis } from '../format/times';
import { databaseOf } from '../stored/databaseOf';
import { type Owed, owe, readOwed, settle } from './owed';
import { isFinalRefusal, postMessage } from './postMessage';

const MAX_REQUEST_AGE_MS = 7 * 24 * 3_600_000;
/**
 * A device gets the same message at most once in this time. Otherwise it could keep this one busy.
 */
const MIN_INTERVAL_MS = 30 * 60_000;
/** Pause when the allowance is used up. New messages that the person writes are sent first. */
const WAIT_MS = 60_000;

/** When a device last asked for a message. The keys consist of both ids. */
const askedAt = new Map<string, number>();
const turns = new KeyedMutex();

/** Stores which own messages somebody could not read. `sendOwedAnswers` sends them again. */
export async function noteResendRequest(
  connection: Connection,
  session: SessionSnapshot,
  row: ServerMessageRow,
  ids: string[],
): Promise<void> {
  const { conversation_id: conversationId, sender_device_id: deviceId } = row;
  const at = toMillis(row.created_at);
  if (deviceId === session.deviceId || serverNow() - at > MAX_REQUEST_AGE_MS) return;
  const own = await connection.all<{ id: string }>(
    `SELECT id FROM messages
    WHERE id IN (SELECT value FROM json_each(?)) AND sender_user_id = ? AND +conversation_id = ?
    ORDER BY created_at`,
    [JSON.stringify(ids), session.userId, conversationId],
  );
  const owed: Owed[] = [];
  for (const { id } of own) {
    const before = askedAt.get(`${deviceId} ${id}`) ?? 0;
    // A request with the same time is the same one. It is read again if it could not be stored.
    if (before !== at && at - before < MIN_INTERVAL_MS) continue;
    askedAt.set(`${deviceId} ${id}`, at);
    owed.push({ kind: 'resend answer', conversationId, subject: id, userId: row.sender_user_id });
  }
  await owe(connection, owed);
}

/** Sends the pending answers. Never throws, because unsent ones stay pending for the next call. */
export function sendOwedAnswers(session: SessionSnapshot): Promise<void> {
  return turns.run(session.userId, async () => {
    try {
      const database = await databaseOf(session);
      for (const owed of await readOwed(database, 'resend answer')) {
        while (!(await tryAnswer(session, database, owed)))
          await new Promise((resolve) => setTimeout(resolve, WAIT_MS));
        await settle(database, [owed]);
      }
    } catch (error) {
      if (isSignedIn(session.userId))
        console.warn('[resend] answer failed:', (error as Error).message);
    }
  });
}

/** Returns null for notices, deleted messages and those that this device could not read itself. */
export function payloadForResend(message: MessageRecord): MessagePayload | null {
  if (isDeleted(message)) return null;
  const payload = payloadFromMessage(message);
  return payload?.t === 'media' ? { ...payload, fwd: undefined } : payload;
}

/** Returns false if the answer has to wait. */
async function tryAnswer(
  session: SessionSnapshot,
  connection: Connection,
  { conversationId, subject: id, userId: onlyFor }: Owed,
): Promise<boolean> {
  const message = await readMessage(connection, id);
  const payload = message && payloadForResend(message);
  if (!payload || toMillis(message.expiresAt) <= serverNow()) return true;
  const joinedAt = await readJoinedAt(conversationId, onlyFor);
  if (!joinedAt || message.createdAt < joinedAt) return true;
  try {
    await postMessage(session, {
      id: generateUUID(),
      conversationId,
      payload: { t: 'resend', of: id, ps: JSON.stringify(payload) },
      expiresAt: () => message.expiresAt,
      onlyFor,
    });
  } catch (error) {
    if (isTooFast(error)) return false;
    if (!isFinalRefusal(error)) throw error;
  }
  return true;
}

/** Returns null if the person has left. */
async function readJoinedAt(conversationId: string, userId: string): Promise<string | null> {
  const { data: member } = await supabase
    .from('conversation_members')
    .select('joined_at, left_at')
    .eq('conversation_id', conversationId)
    .eq('user_id', userId)
    .maybeSingle()
    .throwOnError();
  return member && !member.left_at ? member.joined_at : null;
}
