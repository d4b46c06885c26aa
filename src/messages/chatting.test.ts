import { expect, test } from 'vitest';
import { offline, online, withoutSockets } from '../../test/network';
import { type Person, people } from '../../test/person';

/** Those who are typing, as somebody sees it at this time. */
const typists = ({ messages }: Person, chat: string, now = Date.now()) =>
  Object.entries(messages.chats[chat]?.typing ?? {})
    .filter(([, until]) => until > now)
    .map(([userId]) => userId);

test('ticks follow a message to the other phone and its reader', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  bela.phone.setNetwork(offline);
  await asha.sends(chat, 'hello');
  await asha.seesTicks(chat, 'sent');
  bela.phone.setNetwork(online);
  await asha.seesTicks(chat, 'delivered');

  // In a pocket, nothing is read.
  bela.phone.setInForeground(false);
  await bela.opens(chat);
  await asha.sends(chat, 'are you there?');
  await bela.sees(chat, 'hello', 'are you there?');
  await asha.seesTicks(chat, 'delivered', 'delivered');
  bela.phone.setInForeground(true);
  await asha.seesTicks(chat, 'read', 'read');
  await asha.seesInList(chat, { lastMessage: { preview: 'are you there?', status: 'read' } });
});

test('where no socket gets through, a phone asks for its messages', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'hello');
  await bela.seesInList(chat, { lastMessage: { content: 'hello' } });
  bela.phone.setNetwork(withoutSockets);
  await expect.poll(() => bela.phone.hasSocket).toBe(false);
  await asha.sends(chat, 'are you there?');
  await expect
    .poll(() => {
      bela.phone.waits(30_000);
      return bela.chats.conversations[0]?.lastMessage?.content;
    })
    .toBe('are you there?');
});

test('typing shows on the other side for as long as it lasts', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await bela.opens(chat);
  await asha.sends(chat, 'hello');
  await asha.seesTicks(chat, 'read');

  // Again and again, since Bela may join later.
  const typing = () => {
    asha.messages.sendTyping(chat, true);
    return typists(bela, chat);
  };
  await expect.poll(typing).toEqual([asha.id]);
  expect(typists(bela, chat, Date.now() + 6000)).toEqual([]);
  asha.messages.sendTyping(chat, false);
  await expect.poll(() => typists(bela, chat)).toEqual([]);
  expect(typists(asha, chat)).toEqual([]);
});
