/*
 * Checks that the stored state depends on the server's times and not on the order of arrival. Most
 * tests hand their rows to `outcomes`, which stores them in several orders in separate databases
 * and reads back the message `target` with its edits. Each row gets its own transaction there, so
 * a change can be stored long before the message that it refers to. The last two tests store a
 * single row, against an earlier local copy or a shifted clock.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { noticeServerTime } from '@/core/serverClock';
import { openAccountDatabase } from '@/core/storage/accountDatabase';
import type { ServerMessageRow } from '@/core/storage/messageRecord';
import { readMessage } from '@/core/storage/messageRows';
import type { MessagePayload } from '../format/payload';
import { SAMPLES } from '../format/payload.fixture';
import { after, messageWith } from '../message.fixture';
import { readEdits } from '../stored/applyEdits';
import { saveMessage } from '../stored/messageTable';
import { type ReceivedRow, receive, storeRows } from './storeRows';

const session = { userId: 'asha', deviceId: 'phone', displayName: 'Asha', isDemo: false };
const target = '5f0c1b9e';

/**
 * `second` becomes `created_at`, the time by which the changes are ordered. `message_type` is left
 * out, hence the cast, so these rows fail `isPlain` and take the path through `storeRow` unless a
 * test adds the type.
 */
const from = (sender: string, second: number, payload: MessagePayload, id?: string) => ({
  payload,
  row: {
    id: id ?? `${sender} ${second}`,
    conversation_id: 'chat',
    sender_device_id: `${sender}'s phone`,
    sender_user_id: sender,
    created_at: after(second * 1000),
    reply_to_message_id: null,
    expires_at: null,
    deleted_at: null,
  } as ServerMessageRow,
});

/**
 * The message after its rows were stored in ten random orders. Some rows are stored twice, because
 * a page can be loaded again.
 */
async function outcomes(rows: ReceivedRow[]) {
  return Promise.all(
    Array.from({ length: 10 }, async (_, n) => {
      // The name contains the number of rows, which differs between the callers (10, 5, 4 and 2),
      // so no test opens the database of another.
      const database = await openAccountDatabase(`order-${rows.length}-${n}`);
      // The first run keeps the given order, so one plain case is always covered. `toSorted`
      // copies, which matters because all runs share `rows`.
      const shuffled = n === 0 ? rows : rows.toSorted(() => Math.random() - 0.5);
      for (const row of [...shuffled, ...shuffled.slice(0, 2)])
        await receive(session, database, new Map(), (receiving) => storeRows(receiving, [row]));
      const message = await readMessage(database, target);
      const edits = await readEdits(database, target);
      await database.close();
      return { message, edits: edits.map(({ newText }) => newText), first: edits[0]?.previousText };
    }),
  );
}

test('a message ends up the same, in whichever order its edits and reactions arrive', async () => {
  // `editedAt` is the same for all edits, so only the time of the row can decide which one is the
  // last.
  const edit = (second: number, newText: string) =>
    from('bela', second, { t: 'edit', targetId: target, newText, editedAt: after(0) });
  const reaction = (sender: string, second: number, emoji: string | null) =>
    from(sender, second, { t: 'reaction', target, emoji });
  // The edit by chitra must have no effect, because bela wrote the message. Asha's reaction at 5
  // is taken back by the `null` at 7, and chitra's second emoji replaces the first.
  const results = await outcomes([
    from('bela', 1, { t: 'text', body: 'one' }, target),
    edit(2, 'two'),
    edit(3, 'three'),
    from('chitra', 3, { t: 'edit', targetId: target, newText: 'forged', editedAt: after(0) }),
    reaction('chitra', 4, '👍'),
    reaction('asha', 5, '👍'),
    reaction('chitra', 6, '🎉'),
    reaction('asha', 7, null),
    reaction('bela', 8, '👍'),
    reaction('dev', 9, '👍'),
  ]);
  // `toMatchObject` compares the length of arrays too, so a leftover reaction of asha would fail
  // here.
  const reactions = [
    { userId: 'chitra', emoji: '🎉' },
    { userId: 'bela', emoji: '👍' },
    { userId: 'dev', emoji: '👍' },
  ];
  // `first` is the text before the oldest edit. It has to be 'one' even if the edits were stored
  // before the message and had no text to refer to yet.
  for (const result of results)
    expect(result).toMatchObject({
      message: { content: 'three', reactions },
      edits: ['two', 'three'],
      first: 'one',
    });
});

test('a poll counts the last vote of each person, also votes that arrived before it', async () => {
  const vote = (sender: string, second: number, ...opts: string[]) =>
    from(sender, second, { t: 'poll_vote', target, opts });
  const poll = { ...SAMPLES.poll.poll, ends: undefined };
  // Asha's last vote has no options, which withdraws the earlier one but leaves an entry with an
  // empty list.
  const results = await outcomes([
    from('bela', 1, { t: 'poll', poll }, target),
    vote('chitra', 2, 'o0abc'),
    vote('asha', 3, 'o0abc'),
    vote('chitra', 4, 'o1abc'),
    vote('asha', 5),
  ]);
  for (const { message } of results)
    expect(message?.ext).toMatchObject({
      votes: { asha: { opts: [] }, chitra: { opts: ['o1abc'] } },
    });
});

test('the first final state of a payment counts, in whichever order the states arrive', async () => {
  const status = (sender: string, second: number, status: 'failed' | 'paid' | 'cancelled') =>
    from(sender, second, { t: 'payment_status', target, status });
  const card = { ...SAMPLES.request.card, to: undefined };
  // 'failed' at 2 is not final, so 'paid' at 3 still counts. 'cancelled' at 4 comes too late, even
  // in a run where it is stored first.
  const results = await outcomes([
    from('bela', 1, { t: 'payment', card }, target),
    status('asha', 2, 'failed'),
    status('asha', 3, 'paid'),
    status('bela', 4, 'cancelled'),
  ]);
  for (const { message } of results)
    expect(message?.ext).toMatchObject({ state: { status: 'paid', updatedBy: 'asha' } });
});

test('no edit of a deleted message is kept, in whichever order they arrive', async () => {
  const deleted = from('bela', 1, { t: 'text', body: '' }, target);
  // Needs a `message_type`, because `storeTombstone` keeps a tombstone only for text and media. If
  // the edit comes first, it waits without a message and is removed with the tombstone; if it
  // comes second, it must be refused.
  const results = await outcomes([
    { row: { ...deleted.row, message_type: 'text', deleted_at: after(9000) } },
    from('bela', 2, { t: 'edit', targetId: target, newText: 'secret', editedAt: after(0) }),
  ]);
  for (const { message, edits } of results) {
    expect(message).toMatchObject({ revokedAt: after(9000), content: undefined });
    expect(edits).toEqual([]);
  }
});

test('an own message that was deleted before it was confirmed gets the time that the others see', async () => {
  const database = await openAccountDatabase('deleted-early');
  await saveMessage(database, messageWith({ id: target, status: 'sending', createdAt: after(0) }));
  // Only the row is used, as a deleted message is stored without its payload. The row confirms the
  // message before it is revoked, which moves `createdAt` from 0 to 5 seconds.
  const { row } = from('asha', 5, { t: 'text', body: '' }, target);
  await receive(session, database, new Map(), (receiving) =>
    storeRows(receiving, [{ row: { ...row, deleted_at: after(9000) } }]),
  );
  expect(await readMessage(database, target)).toMatchObject({
    status: 'sent',
    createdAt: after(5000),
    revokedAt: after(9000),
  });
});

test('a disappearing message is kept if the clock is corrected at the moment when it arrives', async () => {
  const database = await openAccountDatabase('put-right');
  // So far, the clock has been an hour behind.
  const now = Date.now() + 3_600_000;
  // Must come before the clock is faked, so that the server's time is noted while the device is an
  // hour behind. The corrected clock plus that old difference would give `now` + 3,600,000, well
  // past the expiry at `now` + 60,000, and the message would be dropped.
  noticeServerTime(now);
  // Fakes only `Date`, so real timers keep running for the asynchronous work below.
  vi.useFakeTimers({ now, toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { row, payload } = from('bela', 1, { t: 'text', body: 'soon gone' }, target);
  const expiring = {
    ...row,
    message_type: 'text' as const,
    expires_at: new Date(now + 60_000).toISOString(),
  };
  await receive(session, database, new Map(), (receiving) =>
    storeRows(receiving, [{ row: expiring, payload }]),
  );
  expect(await readMessage(database, target)).toMatchObject({ content: 'soon gone' });
});
