/*
 * Checks that a poll result is sent again after a failure, but never twice.
 */
import { expect, test, vi } from 'vitest';
import { offline, online } from '../../test/network';
import { people } from '../../test/person';

test('the result of a poll reaches the chat once, however often it is posted', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  const message = await asha.sends(chat, 'the poll');
  const poll = { q: 'Lunch?', opts: [{ id: 'a', text: 'Rice' }], multi: false };
  const tally = { voters: new Map([['a', [bela.id]]]), totalVoters: 1, max: 1 };
  const post = () => asha.phone.app.postPollResultOnce(message, poll, tally);

  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // The failed attempt must forget the poll's id, or the later calls would send nothing.
  asha.phone.setNetwork(offline);
  await post();
  expect(warn).toHaveBeenCalled();
  warn.mockRestore();
  asha.phone.setNetwork(online);
  // Both calls share one set of ids, so the second stops at the first one's entry.
  await Promise.all([post(), post()]);
  await asha.restarts();
  // After the restart, the id must come from storage.
  await post();
  await asha.sends(chat, 'end');
  const result = 'Poll result: Lunch?\nWinner: Rice · 1 vote\n• Rice — 1 vote';
  await bela.sees(chat, 'the poll', result, 'end');
});
