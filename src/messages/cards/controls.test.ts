/*
 * Applies votes, answers and payment updates to cards and checks what is counted afterwards. Small
 * builders make each update from a person, a second and a choice, so that a test can list updates
 * out of order and still show which one happened last. Most go through applyControls, which folds
 * a list into one card, while applyControl handles a single update and returns null if it does not
 * count. The chat and the kind of card must match the update.
 */
import { expect, test } from 'vitest';
import type { MessageExt, PollCard } from '@/core/storage/messageExt';
import { SAMPLES } from '../format/payload.fixture';
import { applyControl, applyControls, type ControlUpdate } from './controls';
import { countRsvps } from './event';
import { extensionContent } from './extensionContent';
import { newOptionId, pollEnded, pollWinners, tallyPoll } from './poll';
import { pollResultText } from './pollResultText';

/**
 * applyControl does not read this id. Its caller has to find the message that an update belongs
 * to.
 */
const target = 'poll';
const opts = ['a', 'b', 'c'].map((id) => ({ id, text: id.toUpperCase() }));
const poll: PollCard = { q: 'Lunch?', opts, multi: false, ends: '2026-01-01T00:01:00.000Z' };
/**
 * The sender matters for payments, where an actor with the same id is treated as the creator.
 */
const messageWith = (ext: MessageExt) => ({ conversationId: 'chat', senderUserId: 'asha', ext });
const aPoll = (card = poll) => messageWith({ t: 'poll', poll: card, votes: {} });
const anEvent = messageWith(extensionContent(SAMPLES.event).ext);
const aRequest = messageWith(extensionContent(SAMPLES.request).ext);

/**
 * Seconds count from the start of 2026, and the poll ends at second 60. The offset is written as
 * "+00:00" while the poll's end has "Z", so the same moment occurs in two spellings.
 */
const sent = (
  actorId: string,
  second: number,
  control: ControlUpdate['control'],
): ControlUpdate => ({
  control,
  conversationId: 'chat',
  actorId,
  at: new Date(Date.UTC(2026, 0) + second * 1000).toISOString().replace('Z', '+00:00'),
});
/**
 * Without ids, the vote is taken back.
 */
const vote = (voter: string, second: number, ...ids: string[]) =>
  sent(voter, second, { t: 'poll_vote', target, opts: ids });
const answer = (guest: string, second: number, r: 'going' | 'maybe' | null) =>
  sent(guest, second, { t: 'event_rsvp', target, r });
const status = (actor: string, second: number, value: 'paid' | 'declined') =>
  sent(actor, second, { t: 'payment_status', target, status: value, verified: true });

const votersAfter = (card: PollCard, ...updates: ControlUpdate[]) => {
  const ext = applyControls(aPoll(card), updates);
  return ext.t === 'poll' ? tallyPoll(card, ext.votes) : null;
};

// The last two columns are the expected voters of options a and b. A choice that breaks the poll's
// rules is dropped as a whole: a single-choice poll does not keep the first of two options, nor
// the valid one beside an unknown one.
test.each([
  ['one of the options', [vote('bela', 1, 'a')], ['bela'], []],
  ['a changed mind', [vote('bela', 2, 'b'), vote('bela', 1, 'a')], [], ['bela']],
  ['the same option twice', [vote('bela', 1, 'a', 'a')], ['bela'], []],
  ['two options', [vote('bela', 1, 'a', 'b')], [], []],
  ['an option that is not there', [vote('bela', 1, 'a', 'x')], [], []],
  ['a vote taken back', [vote('bela', 2), vote('bela', 1, 'a')], [], []],
  ['a vote in the last moment', [vote('bela', 60, 'a')], ['bela'], []],
  ['a vote from another chat', [{ ...vote('bela', 1, 'a'), conversationId: 'other' }], [], []],
])('a poll counts this correctly: %s', (_, updates, a, b) => {
  // One millisecond after the end, so this vote must be missing from every row, while the one at
  // second 60 still counts.
  const late = vote('chitra', 60.001, 'a');
  const tally = votersAfter(poll, late, ...updates);
  expect(tally?.voters).toEqual(
    new Map([
      ['a', a],
      ['b', b],
      ['c', []],
    ]),
  );
  // The sum works because no voter in these rows ends up with more than one option.
  expect(tally?.totalVoters).toBe(a.length + b.length);
});

// The withdrawal has to stay stored with its time. If the entry were deleted, the vote from second
// 1 would look new when it arrives again.
test('a vote that was taken back is not counted when the old vote arrives again', () => {
  const message = aPoll();
  for (const update of [vote('bela', 1, 'a'), vote('bela', 2), vote('bela', 1, 'a')])
    message.ext = applyControl(message, update) ?? message.ext;
  expect(message.ext.t === 'poll' && tallyPoll(poll, message.ext.votes).totalVoters).toBe(0);
});

test('the result of a poll names the winners and every option', () => {
  const open = { ...poll, multi: true };
  // Gives the number of winners beside the text. Without votes all options are level at 0, yet
  // none may count as a winner.
  const result = (...updates: ControlUpdate[]) => {
    const tally = votersAfter(open, ...updates);
    return tally && [pollWinners(open, tally).length, pollResultText(open, tally)];
  };
  expect(result()).toEqual([
    0,
    'Poll result: Lunch?\nNo one voted\n• A — 0 votes\n• B — 0 votes\n• C — 0 votes',
  ]);
  expect(result(vote('bela', 1, 'b'))).toEqual([
    1,
    'Poll result: Lunch?\nWinner: B · 1 vote\n• A — 0 votes\n• B — 1 vote\n• C — 0 votes',
  ]);
  expect(result(vote('asha', 1, 'a', 'b'), vote('bela', 1, 'b', 'a'))).toEqual([
    2,
    'Poll result: Lunch?\nTie: A, B · 2 votes each\n• A — 2 votes\n• B — 2 votes\n• C — 0 votes',
  ]);
});

test('a poll ends at its end time, or never', () => {
  const end = Date.parse('2026-01-01T00:01:00Z');
  expect([pollEnded(poll, end - 1), pollEnded(poll, end)]).toEqual([false, true]);
  expect(pollEnded({ ...poll, ends: undefined }, end)).toBe(false);
  // 11 is "b" in base 36, which is the fixed second letter here.
  expect(newOptionId(11)).toMatch(/^ob[a-z\d]{0,3}$/);
});

test('guests can change and take back their answer', () => {
  // The withdrawal at second 2 is listed before the answer from second 1. applyRsvp stores it as
  // null with its time, so the older answer is refused, and countRsvps lists that guest nowhere.
  const ext = applyControls(anEvent, [
    answer('bela', 1, 'going'),
    answer('asha', 1, 'going'),
    answer('chitra', 2, null),
    answer('chitra', 1, 'going'),
    answer('bela', 2, 'maybe'),
  ]);
  expect(ext.t === 'event' && countRsvps(ext.rsvps)).toEqual({
    going: ['asha'],
    maybe: ['bela'],
    no: [],
  });
});

test("a payment's state restored from a backup is kept", () => {
  // The second call knows only the update from second 2. The stored state dates from second 1, so
  // withoutUpdates takes it for a restored one and does not reset it to "pending".
  const restored = { ...aRequest, ext: applyControls(aRequest, [status('asha', 1, 'paid')]) };
  const ext = applyControls(restored, [status('bela', 2, 'declined')]);
  expect(ext).toMatchObject({ state: { status: 'paid', verified: true, updatedBy: 'asha' } });
});

test('a control changes only its own kind of card', () => {
  const controls = [vote('asha', 1, 'a'), answer('asha', 1, 'going'), status('asha', 1, 'paid')];
  // Each row of the result is a card and each column a control. The last message has no card at
  // all, so nothing applies to it.
  const applied = [aPoll(), anEvent, aRequest, { ...aPoll(), ext: undefined }].map((message) =>
    controls.map((control) => applyControl(message, control) !== null),
  );
  expect(applied).toEqual([
    [true, false, false],
    [false, true, false],
    [false, false, true],
    [false, false, false],
  ]);
});
