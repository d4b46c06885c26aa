/*
 * Tests forwarding and stars between simulated devices, looking at both the returned result and
 * what the other device shows.
 */
import { expect, test } from 'vitest';
import { type Person, people } from '../../test/person';
import { expectWarnings } from '../../test/warnings';
import { photoMedia } from './message.fixture';

test('forwarding sends messages in order, and counts those that could not be sent', async () => {
  expectWarnings(/forward failed/);
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const [from, to] = [await asha.startsChat(bela), await asha.startsChat(chitra)];
  const first = await asha.sends(from, 'first');
  const second = await asha.sends(from, 'second');
  // Its attachment does not exist on the server, so this one fails while the texts are sent.
  const gone = { ...first, messageType: 'image' as const, media: photoMedia };
  // The texts are passed newest first, yet chitra has to see "first" before "second".
  const { sent, failed } = await asha.messages.forward([second, gone, first], [to]);
  expect([sent.map(({ forwardCount }) => forwardCount), failed]).toEqual([[1, 1], 1]);
  await chitra.opens(to);
  await chitra.sees(to, 'first', 'second');
  await expect(asha.messages.forward([first], [])).rejects.toThrow('Choose at least one chat.');
});

test('the last change of a star wins, even if the clocks of the devices differ by seconds', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const tablet = await asha.takesTablet();
  const chat = await asha.startsChat(bela);
  for (const device of [asha, tablet]) await device.opens(chat);
  const message = await asha.sends(chat, 'hello');
  await tablet.sees(chat, 'hello');
  const isStarred = (device: Person) => device.messages.chats[chat]?.messages[0]?.starred;
  // By the device clocks, the star would be up to four seconds newer than its removal on the
  // tablet, and would wrongly win.
  asha.phone.clockAheadMs = 4000;
  await asha.messages.star([message], true);
  await expect.poll(() => isStarred(tablet)).toBe(true);
  await tablet.messages.star([message], false);
  // A message without a star lacks the field, so false would not match.
  await expect.poll(() => isStarred(asha)).toBeUndefined();
});
