import {
  MAX_TEXT_LENGTH,
  type MessageRecord,
  type MessageType,
} from '@/core/storage/messageRecord';
import { isDeleted, isUnsent } from '../format/messageFlags';
import { compareDesc, isAfter, toMillis } from '../format/times';
import { refuse, type Verdict } from './verdict';

/** An edit as this device has recorded it. */
export interface MessageEdit {
  /** The id of the message that contained the edit. */
  id: string;
  targetId: string;
  conversationId: string;
  senderUserId: string;
  /** Null while the edited message has not arrived. */
  previousText: string | null;
  newText: string;
  /** When the server received the edit. */
  editedAt: string;
}

export const EDIT_WINDOW_MS = 15 * 60_000;
/** Extra time for edits that were being sent when the time was over. */
export const EDIT_RECEIVE_GRACE_MS = 2 * 60_000;

const EDITABLE_TYPES: MessageType[] = ['text', 'image', 'video'];

/** The person sees the first reason that applies. */
export function canEditMessage(message: MessageRecord, userId: string, now = Date.now()): Verdict {
  if (!message.isOwn || message.senderUserId !== userId)
    return refuse('You can only edit your own messages.');
  if (isDeleted(message)) return refuse('This message was deleted.');
  if (!EDITABLE_TYPES.includes(message.messageType))
    return refuse('This kind of message can’t be edited.');
  if (isUnsent(message)) return refuse('Wait until the message is sent.');
  if (now - toMillis(message.createdAt) <= EDIT_WINDOW_MS) return { ok: true };
  return refuse('Messages can only be edited for 15 minutes after sending.');
}

/**
 * Returns null when there is nothing to send. A photo's caption can be removed, but a text message
 * can't become empty.
 */
export function normalizeEditText(message: MessageRecord, text: string): string | null {
  const wanted = text.trim();
  if (wanted.length > MAX_TEXT_LENGTH) return null;
  if (wanted === '' && message.messageType === 'text') return null;
  return wanted === (message.content ?? '').trim() ? null : wanted;
}

/** Whether an edit from another device is valid. */
export function isIncomingEditValid(
  target: MessageRecord,
  edit: Pick<MessageEdit, 'conversationId' | 'senderUserId'> & { createdAt: string },
): boolean {
  const age = toMillis(edit.createdAt) - toMillis(target.createdAt);
  return (
    edit.conversationId === target.conversationId &&
    edit.senderUserId === target.senderUserId &&
    !isDeleted(target) &&
    EDITABLE_TYPES.includes(target.messageType) &&
    age >= 0 &&
    age <= EDIT_WINDOW_MS + EDIT_RECEIVE_GRACE_MS
  );
}

export const isNewerEdit = (current: string | null, candidate: string): boolean =>
  !current || isAfter(candidate, current);

/**
 * Sorts out edits that arrived before their message. The message had its original text before the
 * `first` one, and now shows the text of the `latest`.
 */
export function settleEarlyEdits(
  message: MessageRecord,
  edits: MessageEdit[],
): { refused: MessageEdit[]; first?: MessageEdit; latest?: MessageEdit } {
  const valid = oldestFirst(edits).filter((edit) =>
    isIncomingEditValid(message, { ...edit, createdAt: edit.editedAt }),
  );
  let latest: MessageEdit | undefined;
  for (const edit of valid)
    if (isNewerEdit(latest?.editedAt ?? message.editedAt, edit.editedAt)) latest = edit;
  return { refused: edits.filter((edit) => !valid.includes(edit)), first: valid[0], latest };
}

/** All versions of a message, the oldest first. */
export function editHistory(
  text: string,
  at: string,
  edits: MessageEdit[],
): { text: string; at: string }[] {
  const [first, ...later] = oldestFirst(edits);
  if (!first) return [{ text, at }];
  const original = first.previousText === null ? [] : [{ text: first.previousText, at }];
  const versions = [first, ...later].map((edit) => ({ text: edit.newText, at: edit.editedAt }));
  return [...original, ...versions];
}

const oldestFirst = (edits: MessageEdit[]) =>
  [...edits].sort((first, second) => compareDesc(second.editedAt, first.editedAt));
