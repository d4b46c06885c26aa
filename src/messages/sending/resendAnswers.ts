import type { SessionSnapshot } from '@/core/auth/session';
import { generateUUID, supabase } from '@/core/backend';
import { serverNow } from '@/core/serverClock';
import type { MessageRecord, ServerMessageRow } from '@/core/storage/messageRecord';
import { payloadFromMessage } from '../format/messageContent';
import { isDeleted } from '../format/messageFlags';
import type { MessagePayload } from '../format/payload';
import { toMillis } from '../format/times';
import { databaseOf } from '../stored/databaseOf';
import { readMessage } from '../stored/messageTable';
import { postMessage } from './postMessage';

const MAX_REQUEST_AGE_MS = 7 * 24 * 3_600_000;
/** One device is answered once in this time, or it could keep this one busy. */
const MIN_INTERVAL_MS = 30 * 60_000;
/** Who asks for many messages does so in several requests, which come together. */
const ONE_QUESTION_MS = 60_000;
const MAX_IDS = 1000;

/** The latest question of each device in each conversation. */
const questions = new Map<string, { askedAt: number; ids: number }>();

/**
 * Sends own messages again to somebody who could not read them. Never fails; gives the number of
 * answers.
 */
export async function answerResendRequest(
  session: SessionSnapshot,
  row: ServerMessageRow,
  ids: string[],
): Promise<number> {
  const {
    conversation_id: conversationId,
    sender_device_id: deviceId,
    sender_user_id: onlyFor,
  } = row;
  if (session.isDemo || deviceId === session.deviceId) return 0;
  if (serverNow() - toMillis(row.created_at) > MAX_REQUEST_AGE_MS) return 0;
  const asking = `${deviceId}:${conversationId}`;
  if (!admitQuestion(asking, toMillis(row.created_at), ids.length)) return 0;

  let sent = 0;
  try {
    const database = await databaseOf(session);
    const joinedAt = await readJoinedAt(row);
    if (!joinedAt) return 0;
    for (const id of ids) {
      const message = await readMessage(database, id);
      const payload = message && payloadForResend(message);
      if (!payload || !isFor(message, session.userId, conversationId, joinedAt)) continue;
      try {
        await postMessage(session, {
          id: generateUUID(),
          conversationId,
          payload: { t: 'resend', of: id, ps: JSON.stringify(payload) },
          expiresAt: () => message.expiresAt,
          onlyFor,
        });
        sent++;
      } catch (error) {
        console.warn('[resend] answer failed:', (error as Error).message);
      }
    }
  } catch (error) {
    questions.delete(asking);
    console.warn('[resend] request failed:', (error as Error).message);
  }
  return sent;
}

/** Null for notices, deleted messages and those that this device could not read itself. */
export function payloadForResend(message: MessageRecord): MessagePayload | null {
  if (isDeleted(message)) return null;
  const payload = payloadFromMessage(message);
  return payload?.t === 'media' ? { ...payload, fwd: undefined } : payload;
}

function admitQuestion(asking: string, askedAt: number, ids: number): boolean {
  const latest = questions.get(asking);
  if (latest && askedAt - latest.askedAt < ONE_QUESTION_MS) {
    latest.ids += ids;
    return latest.ids <= MAX_IDS;
  }
  if (latest && askedAt - latest.askedAt < MIN_INTERVAL_MS) return false;
  questions.set(asking, { askedAt, ids });
  return true;
}

/** Since when the asking person is a member; null for somebody who has left. */
async function readJoinedAt(row: ServerMessageRow): Promise<string | null> {
  const { data: member } = await supabase
    .from('conversation_members')
    .select('joined_at, left_at')
    .eq('conversation_id', row.conversation_id)
    .eq('user_id', row.sender_user_id)
    .maybeSingle()
    .throwOnError();
  return member && !member.left_at ? member.joined_at : null;
}

const isFor = (
  message: MessageRecord,
  userId: string,
  conversationId: string,
  joinedAt: string,
): boolean =>
  message.senderUserId === userId &&
  message.conversationId === conversationId &&
  message.createdAt >= joinedAt &&
  !(toMillis(message.expiresAt) <= serverNow());
