/*
 * Lets the devices of several people talk to each other and checks that a poll gets one result
 * message despite a lost connection, a second device, a refusal or a killed app. The tests call
 * postPollResultOnce directly and repeatedly, then count the messages.
 */
import { expect, test } from 'vitest';
import { offline, online } from '../../../test/network';
import { people, person } from '../../../test/person';
import { expectWarnings } from '../../../test/warnings';

const opts = [
  { id: 'a', text: 'Rice' },
  { id: 'b', text: 'Dosa' },
];
const LUNCH = { q: 'Lunch?', opts, multi: false };

test('only the device that sent a poll posts its result, once and with votes it had missed', async () => {
  const [[bela], asha] = await Promise.all([people('bela'), person('asha')]);
  const tablet = await asha.takesTablet();
  const chat = await asha.startsChat(bela);
  await Promise.all([asha.opens(chat), bela.opens(chat)]);
  // With the chat closed, her phone misses the vote that follows, but the result must still count
  // it.
  asha.closes(chat);
  const poll = await asha.messages.send(chat, { t: 'poll', poll: LUNCH });
  await bela.sees(chat, '📊 Lunch?');
  await bela.phone.app.attachmentService.vote(poll, ['a']);
  const post = () => asha.phone.app.postPollResultOnce(poll);

  expectWarnings(/result not posted/);
  // The offline attempt must not count as posted, or the later ones would do nothing.
  asha.phone.setNetwork(offline);
  await post();
  asha.phone.setNetwork(online);
  await tablet.opens(chat);
  // The tablet has the same user but didn't send the poll, so this must post nothing.
  await tablet.phone.app.postPollResultOnce(poll);
  await Promise.all([post(), post()]);
  await asha.restarts();
  await post();

  await asha.sends(chat, 'end');
  const result = 'Poll result: Lunch?\nWinner: Rice · 1 vote\n• Rice — 1 vote\n• Dosa — 0 votes';
  await bela.sees(chat, '📊 Lunch?', result, 'end');
  // The poll, one result and 'end'.
  expect(await asha.phone.app.databaseService.getMessages(chat)).toHaveLength(3);
});

test('a poll result that the server refuses is added to the chat only once', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const poll = await asha.messages.send(chat, { t: 'poll', poll: LUNCH });
  await bela.phone.app.conversationRepository.blockUser(asha.id);

  expectWarnings(/send failed/i);
  for (const _ of ['shown', 'shown again']) await asha.phone.app.postPollResultOnce(poll);
  const stored = await asha.phone.app.databaseService.getMessages(chat);
  // The refused result stays stored as failed, and the second call must not add another.
  expect(stored.filter(({ status }) => status === 'failed')).toHaveLength(1);
});

test('a poll result is posted exactly once, even if the app is killed while posting it', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  // Each round kills the app at a later step, until it finishes before that step is reached.
  for (let step = 0, died = true; died; step += 3) {
    const poll = await asha.messages.send(chat, { t: 'poll', poll: LUNCH });
    died = await asha.phone.diesAt(step, () => asha.phone.app.postPollResultOnce(poll));
    await asha.restarts();
    asha.startsApp();
    await asha.phone.app.postPollResultOnce(poll);
    const results = () =>
      bela.messages.chats[chat]?.messages.filter(({ messageType }) => messageType === 'text');
    // Each round sends a new poll, so at step 6, the third round, there must be 6 / 3 + 1 = 3
    // results.
    await expect.poll(results).toHaveLength(step / 3 + 1);
  }
});
