/*
 * Checks how `threadItems` turns messages into rows: where runs begin and end, where day and
 * unread rows go, and when unreadable messages collapse into one. The helpers build messages at
 * minutes relative to a fixed noon, and `rows` shortens the result to strings, so that each
 * expectation reads like the thread from top to bottom.
 */
import { expect, test } from 'vitest';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { t } from '@/i18n/translate';
import { messageWith } from '@/messages/message.fixture';
import { threadItems } from './threadItems';

/**
 * The month counts from zero, so this is 5 March. It is local time, because days are also split at
 * local midnight.
 */
const NOON = new Date(2026, 2, 5, 12).getTime();
const MINUTE = 60_000;

/** A message from Bela, `minutes` after noon. */
const message = (id: string, minutes: number, changes: Partial<MessageRecord> = {}) =>
  messageWith({
    id,
    isOwn: false,
    senderUserId: 'bela',
    createdAt: new Date(NOON + minutes * MINUTE).toISOString(),
    ...changes,
  });
const locked = (id: string, minutes: number) =>
  message(id, minutes, { messageType: 'unavailable' });
const own = { isOwn: true, senderUserId: 'asha' };
const system = { messageType: 'system' } as const;

/** The rows in short: "[a" begins a run, "a]" ends it. */
function rows(messages: MessageRecord[], unreadAnchorId?: string, revealed: string[] = []) {
  const thread = { messages, unreadAnchorId, unreadCount: 2, revealedRuns: new Set(revealed) };
  return threadItems(t, thread, NOON).map((item) => {
    if (item.kind === 'day') return item.label;
    if (item.kind !== 'msg') return `${item.kind} ${item.count}`;
    return `${item.firstOfRun ? '[' : ''}${item.id}${item.lastOfRun ? ']' : ''}`;
  });
}

test('a run is what one person writes without a pause of five minutes', () => {
  // Message b comes 4:59 after a and stays in its run. This one comes exactly 5:00 after b, which
  // already breaks the run, since the gap must be below the limit.
  const pause = message('c', 4 + 59 / 60 + 5);
  expect(rows([message('a', 0), message('b', 4 + 59 / 60), pause, message('d', 10, own)])).toEqual([
    'Today',
    '[a',
    'b]',
    '[c]',
    '[d]',
  ]);
  // A system message stands alone, even with the same sender and only a minute between neighbours.
  expect(rows([message('a', 0), message('s', 1, system), message('b', 2)])).toEqual([
    'Today',
    '[a]',
    '[s]',
    '[b]',
  ]);
});

test('each day begins with its name, which does not end a run', () => {
  // The first minute of NOON's day, so the message one minute earlier belongs to yesterday.
  const midnight = -12 * 60;
  expect(rows([message('a', midnight - 1), message('b', midnight)])).toEqual([
    'Yesterday',
    '[a',
    'Today',
    'b]',
  ]);
});

test('unreadable messages in a row are one row until the person opens it', () => {
  const messages = [locked('a', 0), locked('b', 1), locked('c', 2), message('d', 3)];
  // The anchor b is hidden inside the collapsed run, so no unread row appears. Message d doesn't
  // open a run, because c is close to it even while hidden.
  expect(rows(messages, 'b')).toEqual(['Today', 'locked 3', 'd]']);
  expect(rows(messages, undefined, ['a'])).toEqual(['Today', '[a', 'b', 'c', 'd]']);
  // The run now starts with another message, but it still contains the revealed a, so it stays
  // open: one day row and five messages.
  expect(rows([locked('older', -1), ...messages], undefined, ['a'])).toHaveLength(6);

  // A revoked message doesn't count as unreadable. It splits the run into two single messages, and
  // a run of one never collapses.
  const revoked = { ...locked('b', 1), revokedAt: '2026-03-05T12:00:00Z' };
  expect(rows([locked('a', 0), revoked, locked('c', 2)])).toEqual(['Today', '[a', 'b', 'c]']);
});

test('the first unread message starts a new run below the unread row', () => {
  expect(rows([message('seen', 0), message('x', 1)], 'x')).toEqual([
    'Today',
    '[seen]',
    'unread 2',
    '[x]',
  ]);
});
