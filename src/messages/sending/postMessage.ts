import type { SessionSnapshot } from '@/core/auth/session';
import { friendlyError, isRefusal, lacksToken, ROW_EXISTS, supabase } from '@/core/backend';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { NoReachableDevicesError } from '@/core/crypto/decryptionErrors';
import { KeyMismatchError, keyDirectory } from '@/core/crypto/keyDirectory';
import type { RecipientDevice } from '@/core/crypto/messageEnvelope';
import { serverNow } from '@/core/serverClock';
import type { ServerMessageRow } from '@/core/storage/messageRecord';
import { type MessagePayload, serverTypeFor } from '../format/payload';

interface Draft {
  id: string;
  conversationId: string;
  payload: MessagePayload;
  mediaId?: string | null;
  replyToMessageId?: string | null;
  /** Called right before sending, because the server's time is known best then. */
  expiresAt(): string | null;
  /** The only person who can decrypt the message. Missing if the whole conversation can. */
  onlyFor?: string;
}

/**
 * Encrypts and sends a message, and returns its row as the backend has stored it. The demo account
 * has no backend, so every message counts as sent there.
 */
export async function postMessage(
  session: SessionSnapshot,
  draft: Draft,
): Promise<ServerMessageRow> {
  const ciphertext = session.isDemo ? '' : await encrypt(session, draft);
  const row = {
    id: draft.id,
    conversation_id: draft.conversationId,
    sender_device_id: session.deviceId,
    sender_user_id: session.userId,
    ciphertext,
    message_type: serverTypeFor(draft.payload),
    media_id: draft.mediaId ?? null,
    reply_to_message_id: draft.replyToMessageId ?? null,
    expires_at: draft.expiresAt(),
  };
  const taken = session.isDemo ? { created_at: new Date().toISOString() } : await send(row, draft);
  return { ...row, ...taken, deleted_at: null };
}

/**
 * The server's reason for refusing a message, as a text for the person. Undefined for connection
 * errors.
 */
export const refusalOf = (error: unknown): string | undefined =>
  isRefusal(error) ? friendlyError(error) : undefined;

/**
 * Whether a retry would fail as well, because this person may not write in the chat or nobody can
 * read it.
 */
export const isFinalRefusal = (error: unknown): boolean =>
  error instanceof NoReachableDevicesError ||
  error instanceof KeyMismatchError ||
  (['42501', 'P0001'].includes(String((error as { code?: string }).code)) && !lacksToken(error));

async function encrypt(
  { userId, deviceId }: SessionSnapshot,
  { id, conversationId, payload, onlyFor }: Draft,
): Promise<string> {
  const members = await keyDirectory.getConversationRecipients(conversationId);
  const recipients = onlyFor ? await devicesOf(onlyFor, members) : members;
  const context = { conversationId, messageId: id, senderDeviceId: deviceId };
  return cryptoManager.encryptMessage(userId, JSON.stringify(payload), context, recipients);
}

type Taken = Pick<ServerMessageRow, 'created_at'> & Partial<Pick<ServerMessageRow, 'expires_at'>>;

async function send(
  row: Omit<ServerMessageRow, 'created_at' | 'deleted_at'>,
  { payload, onlyFor }: Draft,
): Promise<Taken> {
  const { data, error } = await supabase.rpc('send_message', {
    p_id: row.id,
    p_conversation_id: row.conversation_id,
    p_sender_device_id: row.sender_device_id,
    p_ciphertext: row.ciphertext,
    p_message_type: row.message_type,
    p_media_id: row.media_id,
    p_reply_to_message_id: row.reply_to_message_id,
    p_timer_seconds: payload.t === 'timer' ? payload.seconds : null,
    p_only_for: onlyFor,
    p_expires_at: row.expires_at,
  });
  if (!error) return { created_at: data };
  // An earlier request has arrived, but its response was lost.
  if (error.code === ROW_EXISTS) return readTaken(row.id);
  throw error;
}

async function readTaken(id: string): Promise<Taken> {
  const { data } = await supabase
    .from('messages')
    .select('created_at, expires_at')
    .eq('id', id)
    .maybeSingle()
    .throwOnError();
  // The server hides expired messages, so the message expires here, too.
  const now = new Date(serverNow()).toISOString();
  return data ?? { created_at: now, expires_at: now };
}

async function devicesOf(userId: string, devices: RecipientDevice[]): Promise<RecipientDevice[]> {
  const keys = await keyDirectory.getKeys(devices.map(({ deviceId }) => deviceId));
  return devices.filter(({ deviceId }) => keys.get(deviceId)?.userId === userId);
}
