/*
 * Runs whole devices against a shared server to check that read positions, pins, archiving and
 * stars reach a person's other devices. It also checks which events a device must not load or
 * apply, and when a message brings a chat back from the archive. Changes made on one device show
 * up on another with a delay, so the tests wait for the expected state before the next step
 * depends on it.
 */
import { expect, test } from 'vitest';
import { offline, online } from '../../../test/network';
import { people, person } from '../../../test/person';
import { onServer } from '../../../test/sharedDatabase';

test('messages read on one device are read on the other, even if read receipts are turned off', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const tablet = await bela.takesTablet();
  // Without read receipts the sender must not learn of the reading, yet the person's own tablet
  // must. The last check of the ticks covers the first half.
  await bela.phone.app.updatePrivacySettings({ readReceipts: false });
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await asha.sends(chat, 'hello');
  await asha.sends(chat, 'are you there?');
  for (const device of [bela, tablet])
    await device.seesInList(chat, {
      unreadCount: 2,
      lastMessage: { preview: 'are you there?', isOwn: false },
    });

  // The tablet misses the moment of reading, so it has to catch up after it reconnects.
  tablet.phone.setNetwork(offline);
  await bela.opens(chat);
  await bela.seesInList(chat, { unreadCount: 0 });
  tablet.phone.setNetwork(online);
  await tablet.seesInList(chat, { unreadCount: 0 });
  await asha.seesTicks(chat, 'delivered', 'delivered');
});

test('pins, archived chats and stars are the same on all devices', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const tablet = await asha.takesTablet();
  const chat = await asha.startsChat(bela);
  for (const device of [asha, tablet]) await device.opens(chat);

  await asha.chats.setPinned(chat, true);
  await tablet.seesInList(chat, { pinnedAt: expect.any(String) });
  await tablet.chats.setArchived(chat, true);
  // Archiving on the tablet also removes the pin that the phone had set.
  await asha.seesInList(chat, { pinnedAt: null, archivedAt: expect.any(String) });

  const message = await asha.sends(chat, 'the address is …');
  await tablet.sees(chat, 'the address is …');
  await tablet.messages.star([message], true);
  // Looked up anew on each poll. The optional steps give undefined while the chat or message is
  // not loaded, so the poll goes on.
  const isStarred = () => asha.messages.chats[chat]?.messages[0]?.starred;
  await expect.poll(isStarred).toBe(true);
  await asha.messages.star([message], false);
  // A removed star reads as undefined here, not as false.
  await expect.poll(() => tablet.messages.chats[chat]?.messages[0]?.starred).toBeUndefined();
});

test('a new device does not load events from before it was linked', async () => {
  const asha = await person('asha');
  // With 100 events at once, 250 rows would take three pages of 100, 100 and 50. They are stored
  // before the tablet is added, so a single request shows that it doesn't page through them.
  await onServer((query) =>
    query(
      `insert into public.self_sync_events (id, user_id, sender_device_id, ciphertext)
       select gen_random_uuid(), $1, $2, 'sealed' from generate_series(1, 250)`,
      [asha.id, asha.account.deviceId],
    ),
  );
  const tablet = await asha.addsDevice();
  const pages: string[] = [];
  tablet.network = async (send) => {
    const response = await send();
    if (response.url.includes('self_sync_events')) pages.push(response.url);
    return response;
  };
  await tablet.app.useChatsStore.getState().load();
  expect(pages).toHaveLength(1);
});

test('an event from the device of another person is ignored, even if the server adds it to this account', async () => {
  const [asha, eve] = await people('asha', 'eve');
  const chat = await eve.startsChat(asha);
  // The star must point to a message that the recipient really has. Otherwise the empty list at
  // the end would prove nothing.
  const { id } = await eve.sends(chat, 'hello');
  await asha.seesInList(chat, { unreadCount: 1 });
  const { cryptoManager, keyDirectory } = eve.phone.app;
  const [messageId, senderDeviceId] = [crypto.randomUUID(), String(eve.account.deviceId)];
  const event = { t: 'stars', items: [{ id, c: chat, s: true, at: new Date().toISOString() }] };
  // The context carries the recipient's account, just as readEvents would build it. What gives the
  // event away is that its sending device belongs to somebody else.
  const ciphertext = await cryptoManager.encryptStaticEnvelope(
    eve.id,
    JSON.stringify(event),
    { conversationId: `self:${asha.id}`, messageId, senderDeviceId },
    await keyDirectory.getConversationRecipients(chat),
  );
  await onServer((query) =>
    query(
      `insert into public.self_sync_events (id, user_id, sender_device_id, ciphertext)
       values ($1, $2, $3, $4)`,
      [messageId, asha.id, senderDeviceId, ciphertext],
    ),
  );
  await asha.chats.load();
  expect(await asha.phone.app.messagingStore.getStarredMessages()).toEqual([]);
});

test('a received message unarchives a chat unless the settings keep it archived, and an own one never does', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'hello');
  await asha.chats.load();
  await asha.chats.setArchived(chat, true);
  // An own message updates the preview but leaves the chat archived.
  await asha.sends(chat, 'from the archive');
  await asha.seesInList(chat, {
    archivedAt: expect.any(String),
    lastMessage: { preview: 'from the archive' },
  });

  asha.phone.app.useChatPrefsStore.getState().setKeepArchived(true);
  await bela.sends(chat, 'one');
  // The unread count still rises while the chat stays archived, so the next message makes it 2.
  await asha.seesInList(chat, { archivedAt: expect.any(String), unreadCount: 1 });
  asha.phone.app.useChatPrefsStore.getState().setKeepArchived(false);
  await bela.sends(chat, 'two');
  await asha.seesInList(chat, { archivedAt: null, unreadCount: 2 });
});
