/*
 * Pins down the rules for changing and deleting messages at their exact limits. A small builder
 * makes edits that fit the default message, so each table row changes only what it tests. The
 * tables cover a person's own edits, edits from other devices and deletion for everyone, while two
 * longer tests cover the order of several edits. Times are offsets in milliseconds from the moment
 * the message was sent.
 */
import { expect, test } from 'vitest';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { GROUP_EVENT } from '../format/messageFlags';
import { after, messageWith, SENT } from '../message.fixture';
import { canDeleteForEveryone } from './deleteRules';
import {
  canEditMessage,
  editHistory,
  isIncomingEditValid,
  type MessageEdit,
  normalizeEditText,
  settleEarlyEdits,
} from './editRules';

/**
 * The defaults agree with the fixture message in chat and sender, so an edit is valid until
 * `changes` breaks something.
 */
const edit = (id: string, ms: number, changes: Partial<MessageEdit> = {}): MessageEdit => ({
  id,
  targetId: 'message',
  conversationId: 'chat',
  senderUserId: 'asha',
  previousText: null,
  newText: `text of ${id}`,
  editedAt: after(ms),
  ...changes,
});

// Rows with two faults fix the order of the checks: a deleted voice message is reported as
// deleted, and a failed one as a kind that can't be edited. The limit is inclusive, so 900,000 ms
// passes and 900,001 ms doesn't.
test.each<[Partial<MessageRecord>, number, string | undefined]>([
  [{}, 900_000, undefined],
  [{}, 900_001, 'Messages can only be edited for 15 minutes after sending.'],
  [{ createdAt: '' }, 0, 'Messages can only be edited for 15 minutes after sending.'],
  [{ status: 'sending' }, 0, 'Wait until the message is sent.'],
  [{ messageType: 'voice', status: 'failed' }, 0, 'This kind of message can’t be edited.'],
  [{ deletedAt: after(0), messageType: 'voice' }, 0, 'This message was deleted.'],
  [{ senderUserId: 'bela', revokedAt: after(0) }, 0, 'You can only edit your own messages.'],
  [{ isOwn: false }, 0, 'You can only edit your own messages.'],
])('editing %o after %i ms: %s', (changes, ms, reason) => {
  const verdict = canEditMessage(messageWith(changes), 'asha', SENT + ms);
  expect(verdict).toEqual(reason ? { ok: false, reason } : { ok: true });
});

// The length counts after trimming, so a space and 5000 letters still pass. ' hello ' gives null
// because it equals the present text once trimmed, and a blank caption gives '' instead of null
// because a photo may lose its caption.
test.each([
  ['text', ' hello ', null],
  ['text', ' ', null],
  ['text', ' bye ', 'bye'],
  ['image', ' ', ''],
  ['text', ` ${'x'.repeat(5000)}`, 'x'.repeat(5000)],
  ['text', 'x'.repeat(5001), null],
] as const)('changing a %s to "%s" sends %j', (messageType, text, sent) => {
  expect(normalizeEditText(messageWith({ messageType }), text)).toBe(sent);
});

// The limit is 15 minutes plus 2 minutes of grace, 1,020,000 ms in total. An edit dated before its
// message is refused too.
test.each<[Partial<MessageRecord>, Partial<MessageEdit>, boolean]>([
  [{}, { editedAt: after(1_020_000) }, true],
  [{}, { editedAt: after(1_020_001) }, false],
  [{}, { editedAt: after(-1) }, false],
  [{}, { editedAt: 'soon' }, false],
  [{}, { senderUserId: 'bela' }, false],
  [{}, { conversationId: 'other' }, false],
  [{ messageType: 'voice' }, {}, false],
  [{ revokedAt: after(0) }, {}, false],
])('for %o, the edit %o from another device is valid: %s', (message, changes, isValid) => {
  // The rule expects the time under `createdAt`, as on an arriving message, so `editedAt` is
  // renamed here.
  const { editedAt, ...from } = edit('1', 0, changes);
  expect(isIncomingEditValid(messageWith(message), { ...from, createdAt: editedAt })).toBe(isValid);
});

test('of the edits that arrived before their message, the latest valid one applies', () => {
  // `late` and `same` share one time. An edit must be strictly newer to replace another, so
  // `late`, which comes first in the list, stays the latest.
  const [late, early, same] = [edit('late', 2000), edit('early', 1000), edit('same', 2000)];
  const wrong = edit('wrong', 3000, { senderUserId: 'bela' });
  const edits = [late, early, same, wrong];
  expect(settleEarlyEdits(messageWith(), edits)).toEqual({
    refused: [wrong],
    first: early,
    latest: late,
  });
  // The message already shows an edit from 2000 ms, and no edit here is newer, so its text must
  // stay.
  expect(settleEarlyEdits(messageWith({ editedAt: after(2000) }), edits).latest).toBeUndefined();
  expect(settleEarlyEdits(messageWith(), [wrong]).first).toBeUndefined();
});

test('the edit history starts with the original text', () => {
  // Given newest first, to show that the history sorts by itself. Only the oldest edit's
  // `previousText` supplies the original.
  const edits = [edit('2', 2000), edit('1', 1000, { previousText: 'hello' })];
  const versions = [
    { text: 'text of 1', at: after(1000) },
    { text: 'text of 2', at: after(2000) },
  ];
  expect(editHistory('text of 2', after(0), edits)).toEqual([
    { text: 'hello', at: after(0) },
    ...versions,
  ]);
  // With `previousText` null the original text is unknown, so the history starts at the first
  // edit.
  expect(editHistory('text of 2', after(0), [edit('1', 1000), edit('2', 2000)])).toEqual(versions);
  expect(editHistory('hello', after(0), [])).toEqual([{ text: 'hello', at: after(0) }]);
});

// 172,800,000 ms is 48 hours. Unlike editing, deletion is open to voice messages.
test.each<[Partial<MessageRecord>, number, boolean]>([
  [{}, 172_800_000, true],
  [{}, 172_800_001, false],
  [{ messageType: 'voice' }, 0, true],
  [{ status: 'failed' }, 0, false],
  [{ deletedAt: after(0) }, 0, false],
  [{ senderUserId: 'bela' }, 0, false],
  [{ isOwn: false }, 0, false],
  [{ senderDeviceId: GROUP_EVENT }, 0, false],
])('%o can be deleted for everyone after %i ms: %s', (changes, ms, isAllowed) => {
  expect(canDeleteForEveryone(messageWith(changes), 'asha', SENT + ms)).toBe(isAllowed);
});
