import { isSignedIn, type SessionSnapshot } from '@/core/auth/session';
import { supabase } from '@/core/backend';
import { serverNow } from '@/core/serverClock';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { mediaRepository } from '@/media/mediaRepository';
import type { MediaPayload, TextPayload } from './format/payload';
import { compareDesc } from './format/times';
import { messageRepository } from './messageRepository';
import { saveStars, selfSync } from './ownDevices/selfSync';
import { receive, revokeMessage } from './receiving/storeRows';
import { canDeleteForEveryone } from './rules/deleteRules';
import { canEditMessage, normalizeEditText } from './rules/editRules';
import { buildForwardPayload, checkForwardSelection } from './rules/forwardRules';
import type { Verdict } from './rules/verdict';
import { deleteRow } from './sending/deleteRow';
import { readEdits } from './stored/applyEdits';
import { databaseOf } from './stored/databaseOf';

/** An action that the rules don't allow. The app shows the error's message to the person. */
export class MessageActionError extends Error {
  override name = 'MessageActionError';
}

export interface Forwarded {
  sent: MessageRecord[];
  failed: number;
}

/** Sends a message and returns it. Its status is "failed" if it could not be sent. */
type Send = (
  conversationId: string,
  payload: TextPayload | MediaPayload,
  mediaId: string | null,
  localUri: string | undefined,
) => Promise<MessageRecord | undefined>;

/** Returns the edited message, or the same one when there is nothing to change. */
export async function editMessage(
  session: SessionSnapshot,
  message: MessageRecord,
  text: string,
): Promise<MessageRecord> {
  demand(canEditMessage(message, session.userId, serverNow()));
  const newText = normalizeEditText(message, text);
  if (newText === null) return message;
  const editedAt = new Date(serverNow()).toISOString();
  const payload = { t: 'edit', targetId: message.id, newText, editedAt } as const;
  const edited = await messageRepository.sendControl(session, message.conversationId, payload);
  return edited ?? message;
}

/** Returns the notice that the chat shows in place of the message. Null if there is none. */
export async function deleteForEveryone(
  session: SessionSnapshot,
  message: MessageRecord,
): Promise<MessageRecord | null> {
  const { id } = message;
  if (!canDeleteForEveryone(message, session.userId, serverNow()))
    throw new MessageActionError(
      'Messages can only be deleted for everyone within 48 hours of sending.',
    );
  const database = await databaseOf(session);
  // Edits contain text, too, and the backend doesn't know that they belong to the message.
  const edits = await readEdits(database, id);
  if (!session.isDemo) await deleteRow(id);
  const { tombstone } = await receive(session, database, new Map(), (receiving) =>
    revokeMessage(receiving, message, new Date(serverNow()).toISOString()),
  );
  if (!session.isDemo)
    for (const edit of edits)
      await deleteRow(edit.id).catch((error) =>
        console.warn('[messageActions] could not delete edit record:', error.message),
      );
  return tombstone ?? null;
}

/** Sends chat by chat, the oldest message first. Counts failures and continues with the rest. */
export async function forwardMessages(
  session: SessionSnapshot,
  messages: MessageRecord[],
  conversationIds: string[],
  send: Send,
): Promise<Forwarded> {
  demand(checkForwardSelection(messages, conversationIds.length));
  if (session.isDemo && messages.some(({ media }) => media))
    throw new MessageActionError('Attachments need a real account to be forwarded.');
  const oldestFirst = [...messages].sort((a, b) => compareDesc(b.createdAt, a.createdAt));

  const forwarded: Forwarded = { sent: [], failed: 0 };
  for (const conversationId of conversationIds)
    for (const message of oldestFirst)
      try {
        // Stops after a change of account, otherwise the new account would send the rest.
        if (!isSignedIn(session.userId)) return forwarded;
        const copy = await forwardMessage(message, conversationId, send);
        if (copy && copy.status !== 'failed') forwarded.sent.push(copy);
        else forwarded.failed++;
      } catch (error) {
        console.warn('[messageActions] forward failed:', (error as Error).message);
        forwarded.failed++;
      }
  return forwarded;
}

/** Also updates the person's other devices, as soon as there is a connection. */
export async function setStarred(
  session: SessionSnapshot,
  messages: MessageRecord[],
  starred: boolean,
): Promise<void> {
  const at = new Date(serverNow()).toISOString();
  const items = messages
    .filter(({ revokedAt }) => !revokedAt)
    .map(({ id, conversationId }) => ({ id, c: conversationId, s: starred, at }));
  const database = await databaseOf(session);
  await database.transaction((connection) => saveStars(connection, items));
  void selfSync.publish(session);
}

function demand(verdict: Verdict): void {
  if (!verdict.ok) throw new MessageActionError(verdict.reason);
}

async function forwardMessage(
  message: MessageRecord,
  conversationId: string,
  send: Send,
): Promise<MessageRecord | undefined> {
  const { media } = message;
  const mediaId = media ? await forwardMedia(media.mediaId, conversationId) : null;
  const payload = buildForwardPayload(message, mediaId);
  if (!payload) throw new MessageActionError('Message can’t be forwarded');
  const cached = media && mediaRepository.findCached(media);
  const localUri =
    payload.t === 'media' && cached
      ? await mediaRepository.rememberSent(payload.media, cached)
      : undefined;
  return send(conversationId, payload, mediaId, localUri || undefined);
}

/** Returns the id of a copy that members of the other chat may load. */
async function forwardMedia(mediaId: string, conversationId: string): Promise<string> {
  const { data } = await supabase
    .rpc('forward_media', { p_media_id: mediaId, p_conversation_id: conversationId })
    .throwOnError();
  return data;
}
