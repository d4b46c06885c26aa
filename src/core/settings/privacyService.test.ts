/*
 * Runs the privacy settings on several devices and accounts, with a network that the tests can cut
 * off or slow down. The settings are changed on one device and loaded on another, and answers are
 * held back until a newer change or another account has overtaken them. The last two tests follow
 * the effects on a newly added device: what others can see before its settings have arrived, and
 * which timer its first chat gets.
 */
import { expect, test } from 'vitest';
import { holdsAnswers, offline, online } from '../../../test/network';
import { Person, people, person } from '../../../test/person';

test("the first device's settings apply to all devices, and so do later changes", async () => {
  const asha = await person('asha');
  const { phone } = asha;
  // This changes only the phone's store. The account has no row yet, so the load that follows
  // creates it from the phone's settings.
  phone.app.useSettingsStore.getState().set({ typingIndicators: false });
  await phone.app.loadPrivacySettings();

  const tablet = await asha.addsDevice();
  const told: unknown[] = [];
  tablet.app.onPrivacyChange((now, before) =>
    told.push([before.typingIndicators, now.typingIndicators]),
  );
  await tablet.app.loadPrivacySettings();
  // The second load finds nothing new, so the listener is told once, with the change from the
  // tablet's default to the phone's choice.
  await tablet.app.loadPrivacySettings();
  expect(told).toEqual([[true, false]]);

  await tablet.app.updatePrivacySettings({ readReceipts: false });
  await phone.app.loadPrivacySettings();
  expect(phone.app.useSettingsStore.getState()).toMatchObject({
    readReceipts: false,
    typingIndicators: false,
    lastSeen: 'everyone',
  });
});

test("a setting changes only if it could be saved, and late responses don't undo it", async () => {
  const { phone } = await person('asha');
  const settings = () => phone.app.useSettingsStore.getState();
  phone.setNetwork(offline);
  // The request throws before the change is applied, so the store keeps the old value.
  await expect(phone.app.updatePrivacySettings({ showOnline: false })).rejects.toThrow(
    'fetch failed',
  );
  expect(settings().showOnline).toBe(true);

  phone.setNetwork(online);
  await phone.app.updatePrivacySettings({ readReceipts: false });
  const [asked, answer] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  phone.setNetwork(async (send) => {
    // The backend answers before the wait, so the held response still says that read receipts are
    // off.
    const response = await send();
    asked.resolve();
    await answer.promise;
    return response;
  });
  const late = phone.app.loadPrivacySettings();
  await asked.promise;
  phone.setNetwork(online);
  await phone.app.updatePrivacySettings({ readReceipts: true });
  answer.resolve();
  // The settings differ from those at the time of the request, so the load drops the held answer
  // and asks again. Otherwise, `readReceipts` would go back to false.
  await late;
  expect(settings().readReceipts).toBe(true);
});

test("late responses don't change the settings of the next account", async () => {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  const { phone } = asha;
  const tablet = await asha.addsDevice();
  await tablet.app.updatePrivacySettings({ lastSeen: 'nobody' });
  const line = holdsAnswers(/user_settings/, 2);
  phone.setNetwork(line.network);
  const late = [
    phone.app.loadPrivacySettings(),
    phone.app.updatePrivacySettings({ readReceipts: false }),
  ];
  // Both answers must be waiting before the account changes, or they could be applied while Asha
  // is still signed in.
  await expect.poll(line.held).toBe(2);

  await asha.account.logout();
  await asha.account.login(bela.email, bela.password);
  line.release();
  // Both calls end without an error, but they find another user id in the session and leave the
  // store alone.
  await Promise.all(late);
  expect(phone.app.useSettingsStore.getState()).toMatchObject({
    lastSeen: 'everyone',
    readReceipts: true,
  });
});

test('a new device hides presence and typing until it has the privacy settings', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  // Each choice differs from its default, so finding them on the tablet later proves that they
  // were loaded.
  const choices = { showOnline: false, typingIndicators: false, defaultDisappearingSeconds: 300 };
  await asha.phone.app.updatePrivacySettings(choices);
  await asha.phone.app.useMuteStore.getState().setMute(chat, 'always');
  await bela.opens(chat);
  let wasTyping = false;
  bela.phone.app.useMessagesStore.subscribe(({ chats }) => {
    // Once true, it stays true, so even a short typing signal is noticed.
    wasTyping ||= asha.id in (chats[chat]?.typing ?? {});
  });

  const tablet = new Person('asha', await asha.addsDevice(), asha.username);
  const { phone } = tablet;
  const topics = () => phone.app.supabase.getChannels().map(({ topic }) => topic);
  let failures = 0;
  phone.setNetwork(async (send) => {
    const answer = await send();
    // Other requests get their real answers, so the tablet can still open the chat and send a
    // message. Only settings and mutes stay unknown.
    if (!/user_settings|mutes/.test(answer.url)) return answer;
    failures++;
    return offline(send);
  });
  tablet.startsApp();
  await tablet.opens(chat);
  // The client retries after 1, 2 and 4 seconds.
  const retries = () => {
    phone.waits(1000, 4000);
    return failures;
  };
  await expect.poll(retries).toBeGreaterThan(4);
  // The message follows the typing signal, so the check waits until something sent later has
  // reached Bela.
  tablet.messages.sendTyping(chat, true);
  await tablet.sends(chat, 'Hello!');
  await bela.sees(chat, 'Hello!');
  expect([wasTyping, topics().filter((topic) => topic.includes('presence'))]).toEqual([false, []]);

  phone.setNetwork(offline);
  phone.setNetwork(online);
  await expect.poll(() => phone.app.useSettingsStore.getState()).toMatchObject(choices);
  await expect.poll(() => phone.app.useMuteStore.getState().mutes).toHaveProperty(chat);
  // Presence was hidden because the settings were unknown. Now they are known, and it stays hidden
  // because `showOnline` is false.
  expect(topics().filter((topic) => topic.includes('presence'))).toEqual([]);
});

test('the first chat that a new device starts has the default timer', async () => {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  await asha.phone.app.updatePrivacySettings({ defaultDisappearingSeconds: 300 });
  const { conversationRepository, databaseService } = (await asha.addsDevice()).app;
  // The test doesn't load the settings on the new device itself before it creates the chat.
  const chat = await conversationRepository.createDirectConversation(bela.id);
  expect(await databaseService.getDisappearingTimer(chat)).toBe(300);
});
