/*
 * Checks where a single message lands in the loaded part of a chat, and what remains of that part
 * when the newest page is loaded over it. The functions take a window and return a new one or its
 * messages, so each test builds its input by hand and compares ids or whole records. Times are
 * small millisecond offsets, and by default the id is the offset, so that an expected order can be
 * read directly.
 */
import { expect, test } from 'vitest';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { after, messageWith } from '../message.fixture';
import { type MessageWindow, withMessage, withNewestPage } from './messageWindow';

const at = (...times: number[]) =>
  times.map((ms) => messageWith({ id: `${ms}`, createdAt: after(ms) }));
/**
 * Nothing is left to load on either side, so no place counts as outside. The cases below override
 * one part at a time.
 */
const whole: MessageWindow = { messages: at(10, 20, 30), hasMore: false, hasNewer: false };

test.each<[string, Partial<MessageWindow>, string, number, string[]]>([
  ['stands where its time is', {}, 'new', 25, ['10', '20', 'new', '30']],
  ['comes first', {}, 'new', 5, ['new', '10', '20', '30']],
  ['comes last', { hasMore: true }, 'new', 40, ['10', '20', '30', 'new']],
  ['waits above what is loaded', { hasMore: true }, 'new', 5, ['10', '20', '30']],
  ['waits below what is loaded', { hasNewer: true }, 'new', 40, ['10', '20', '30']],
  ['moves when the server gives it another time', {}, '20', 40, ['10', '30', '20']],
  ['begins an empty chat', { messages: [], hasMore: true }, 'new', 5, ['new']],
])('a message %s', (_, window, id, ms, ids) => {
  // For '20' at 40, the old entry is taken out first, which leaves 10 and 30, and the message goes
  // back in behind 30.
  const messages = withMessage({ ...whole, ...window }, messageWith({ id, createdAt: after(ms) }));
  expect(messages.map((message) => message.id)).toEqual(ids);
});

test('messages written quickly keep their order until all of them are sent', () => {
  const record = (id: string, ms: number, status: MessageRecord['status']) =>
    messageWith({ id, createdAt: after(ms), status });
  const written = [record('one', 10, 'sending'), record('two', 20, 'sending')];
  let window = { ...whole, messages: written };
  const shows = (...ids: string[]) => {
    expect(window.messages.map(({ id }) => id)).toEqual(ids);
    // Sorted by time, as the database returns them.
    const messages = window.messages.toSorted((a, b) => a.createdAt.localeCompare(b.createdAt));
    // Sorting by time puts 'two' (20) before 'one' (30) while it is still being sent, so the page
    // has to move it back to the end.
    expect(withNewestPage(window, { messages, hasMore: false })).toEqual(window);
  };
  for (const message of [record('one', 30, 'sent'), record('answer', 40, 'sent')])
    window = { ...window, messages: withMessage(window, message) };
  shows('one', 'answer', 'two');
  window = { ...window, messages: withMessage(window, record('two', 50, 'sent')) };
  shows('one', 'answer', 'two');
});

test('a message that moves when the newest ones are loaded is shown once', () => {
  // The sent message stands first although it is later, as when a message fails and keeps its
  // place at the end.
  const [failed, sent] = at(10, 40);
  const messages = [sent, failed] as MessageRecord[];
  const page = { messages: messages.toReversed(), hasMore: false };
  expect(withNewestPage({ ...whole, messages }, page).messages).toEqual([failed, sent]);
});

test('messages that are written or arrive while the newest ones are loaded stay in the chat', () => {
  // The page holds 20 and 30. Of the messages it lacks, 10 stays as older, 'come' is later than
  // 30, and 'written' is still being sent. 'deleted' at 25 falls inside the page's range, so its
  // absence there removes it.
  const page = { messages: whole.messages.slice(1), hasMore: true };
  const come = messageWith({ id: 'come', createdAt: after(40) });
  const written = messageWith({ id: 'written', createdAt: after(25), status: 'sending' });
  const deleted = messageWith({ id: 'deleted', createdAt: after(25) });
  const window = { ...whole, messages: [...at(10, 20), deleted, ...at(30), come, written] };
  const { messages } = withNewestPage(window, page);
  expect(messages.map(({ id }) => id)).toEqual(['10', '20', '30', 'come', 'written']);
});
