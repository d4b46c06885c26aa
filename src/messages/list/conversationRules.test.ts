/*
 * Checks the rules of the chat list and the delivery status of messages against small records
 * built in memory. The builders fill in neutral values, so a test names just the fields it is
 * about. Times are offsets passed to `after`, and the order and ties between them decide the
 * expected results. Nothing here needs a database or a backend.
 */
import { expect, test } from 'vitest';
import type { ConversationMember, ConversationRecord } from '@/core/storage/conversationRecord';
import { after, messageWith, SENT } from '../message.fixture';
import { computeStatus } from '../rules/deliveryStatus';
import {
  canPin,
  conversationTitle,
  isMuted,
  shouldAutoUnarchive,
  sortConversations,
  totalUnread,
} from './conversationRules';

/**
 * Offset 0 is a real mark, so a missing one is recognised by `undefined` and not by falsiness. The
 * empty `displayName` lets the title test reach its fallback.
 */
const person = (id: string, deliveredMs?: number, readMs?: number): ConversationMember => ({
  id,
  username: id,
  displayName: '',
  avatarReference: null,
  about: null,
  role: 'member',
  lastDeliveredAt: deliveredMs === undefined ? null : after(deliveredMs),
  lastReadAt: readMs === undefined ? null : after(readMs),
});

/**
 * `changes` is spread last, so it overrides the defaults. Without changes, the chat is an
 * unpinned, unarchived group whose last activity is at offset 0.
 */
const chat = (id: string, changes: Partial<ConversationRecord> = {}): ConversationRecord => ({
  id,
  conversationType: 'group',
  groupName: null,
  members: [],
  unreadCount: 0,
  createdAt: after(0),
  updatedAt: after(0),
  pinnedAt: null,
  archivedAt: null,
  ...changes,
});

const lastMessage = (ms: number) => ({
  content: '',
  preview: '',
  messageType: 'text' as const,
  createdAt: after(ms),
  isOwn: false,
});

test('the chat list shows the last pinned chat first, and chats without a pin by latest activity', () => {
  // 'busy' has the default `updatedAt` but a message at 2, so it beats 'new' at 1. 'quiet' and
  // 'equal' tie and must keep their input order.
  const chats = [
    chat('unreadable', { updatedAt: '' }),
    chat('quiet'),
    chat('equal'),
    chat('busy', { lastMessage: lastMessage(2) }),
    chat('new', { updatedAt: after(1) }),
    chat('pinned', { pinnedAt: after(1) }),
    chat('pinned later', { pinnedAt: after(2) }),
  ];
  expect(sortConversations(chats).map(({ id }) => id)).toEqual([
    'pinned later',
    'pinned',
    'busy',
    'new',
    'quiet',
    'equal',
    'unreadable',
  ]);
  // The input array must keep its order, since callers may still be using it.
  expect(chats[0]?.id).toBe('unreadable');
});

test('up to three chats can be pinned, and a pinned one can be pinned again', () => {
  const pinned = ['1', '2', '3'].map((id) => chat(id, { pinnedAt: after(0) }));
  // Chat 3 already holds one of the three places, so pinning it again adds none.
  expect(canPin([...pinned, chat('4')], '3')).toEqual({ ok: true });
  expect(canPin([...pinned, chat('4')], '4')).toEqual({
    ok: false,
    reason: 'You can only pin up to 3 chats.',
  });
  // `slice(1)` leaves two pinned chats, which frees a place for chat 4.
  expect(canPin([...pinned.slice(1), chat('4')], '4')).toEqual({ ok: true });
});

test('a newer message unarchives a chat, unless the settings keep it archived', () => {
  expect(shouldAutoUnarchive(after(0), after(1), false)).toBe(true);
  expect(shouldAutoUnarchive(after(0), after(1), true)).toBe(false);
  // A message at the very time of archiving is not newer, so the chat stays archived.
  expect(shouldAutoUnarchive(after(0), after(0), false)).toBe(false);
  expect(shouldAutoUnarchive(after(0), undefined, false)).toBe(false);
  expect(shouldAutoUnarchive(null, after(1), false)).toBe(false);
});

test('unread messages in archived chats are not counted in the badge', () => {
  const chats = [chat('1', { unreadCount: 2 }), chat('2', { unreadCount: 3 })];
  expect(totalUnread([...chats, chat('3', { unreadCount: 4, archivedAt: after(0) })])).toBe(5);
});

test('a chat is muted forever or until a time', () => {
  // At `SENT`, a mute ending at offset 0 is already over, and the unreadable 'x' counts as not
  // muted.
  const mutedUntil = ['infinity', after(1), after(0), 'x', null, undefined];
  expect(mutedUntil.map((end) => isMuted({ mutedUntil: end }, SENT))).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
});

test('every chat has a title', () => {
  const asha = { ...person('asha'), displayName: 'Asha' };
  // The second chat gets 'Unknown' although its user has a username, because the title looks at
  // the display name alone.
  expect([
    conversationTitle(chat('1', { conversationType: 'direct', otherUser: asha })),
    conversationTitle(chat('1', { conversationType: 'direct', otherUser: person('asha') })),
    conversationTitle(chat('1', { conversationType: 'direct' })),
    conversationTitle(chat('1', { groupName: 'Family' })),
    conversationTitle(chat('1')),
  ]).toEqual(['Asha', 'Unknown', 'Unknown', 'Family', 'Group']);
});

// The member who is furthest behind decides. In the first row, a read mark at offset 0 is enough
// for 'read'; in the second, chitra's mark at -1 is too early, which leaves 'delivered'.
test.each([
  [[person('bela', 5, 0), person('chitra', 5, 1)], 'read'],
  [[person('bela', 0, 0), person('chitra', 0, -1)], 'delivered'],
  [[person('bela', 0, 0), person('chitra')], 'sent'],
  [[], 'sent'],
])('with the members %o, a message is shown as %s', (others, status) => {
  // The sender asha is in the list without any marks, and must not hold the status back.
  expect(computeStatus(messageWith(), [person('asha'), ...others], 'asha')).toBe(status);
});

test('read marks of others do not change the status of unsent and received messages', () => {
  const others = [person('bela', 5, 5)];
  expect(computeStatus(messageWith({ status: 'failed' }), others, 'asha')).toBe('failed');
  const received = messageWith({ isOwn: false, status: 'delivered' });
  expect(computeStatus(received, others, 'asha')).toBe('delivered');
});
