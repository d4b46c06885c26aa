/*
 * Runs whole conversations between two simulated phones to check message ticks, delivery without a
 * WebSocket, and typing notices. Messages arrive asynchronously, so the tests wait for an expected
 * state and do not read it at once.
 */
import { expect, test } from 'vitest';
import { offline, online, withoutSockets } from '../../test/network';
import { type Person, people } from '../../test/person';

/** The ids of the people whom this person sees typing at the given time. */
const typists = ({ messages }: Person, chat: string, now = Date.now()) =>
  Object.entries(messages.chats[chat]?.typing ?? {})
    .filter(([, until]) => until > now)
    .map(([userId]) => userId);

test('ticks show when a message was sent, delivered and read', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  // While Bela is offline her phone cannot confirm delivery, so the tick has to stay at "sent".
  bela.phone.setNetwork(offline);
  await asha.sends(chat, 'hello');
  await asha.seesTicks(chat, 'sent');
  bela.phone.setNetwork(online);
  await asha.seesTicks(chat, 'delivered');

  // Nothing is read while the app is in the background.
  bela.phone.setInForeground(false);
  // Opening the chat would normally mark its messages as read, so the background state is set
  // first.
  await bela.opens(chat);
  await asha.sends(chat, 'are you there?');
  await bela.sees(chat, 'hello', 'are you there?');
  await asha.seesTicks(chat, 'delivered', 'delivered');
  bela.phone.setInForeground(true);
  await asha.seesTicks(chat, 'read', 'read');
  await asha.seesInList(chat, { lastMessage: { preview: 'are you there?', status: 'read' } });
});

test('without a WebSocket, a phone polls for its messages', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'hello');
  // Waits for the first message before sockets are taken away, so that only the second one depends
  // on polling.
  await bela.seesInList(chat, { lastMessage: { content: 'hello' } });
  bela.phone.setNetwork(withoutSockets);
  // The second message must not be sent while the old socket could still deliver it.
  await expect.poll(() => bela.phone.hasSocket).toBe(false);
  await asha.sends(chat, 'are you there?');
  await expect
    .poll(() => {
      // `expect.poll` repeats this callback until the text matches, so the wait is made anew on
      // each try.
      bela.phone.waits(30_000);
      return bela.chats.conversations[0]?.lastMessage?.content;
    })
    .toBe('are you there?');
});

test('"typing" is shown to the other person until it stops or times out', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await bela.opens(chat);
  await asha.sends(chat, 'hello');
  // The read tick proves that Bela's phone has the chat open before typing starts.
  await asha.seesTicks(chat, 'read');

  // Repeated, because Bela may join the topic later.
  const typing = () => {
    asha.messages.sendTyping(chat, true);
    return typists(bela, chat);
  };
  await expect.poll(typing).toEqual([asha.id]);
  // Looks at the same entries as if six seconds had passed, which checks the timeout without
  // waiting for it.
  expect(typists(bela, chat, Date.now() + 6000)).toEqual([]);
  asha.messages.sendTyping(chat, false);
  await expect.poll(() => typists(bela, chat)).toEqual([]);
  // Asha's own typing must not show up on her own phone.
  expect(typists(asha, chat)).toEqual([]);
});
