/*
 * Checks what one person sees of another's presence, from the joined topic to the entry in the
 * store. Most tests let a device appear through presenceService, watch it from another phone, and
 * then change one condition such as foreground, network, blocking or privacy. Lists of open
 * channels show whether a topic was really left, which the online status alone can't tell.
 */
import { expect, test, vi } from 'vitest';
import type { Device } from '../../../test/device';
import { offline, online } from '../../../test/network';
import { type Person, people, person } from '../../../test/person';

/**
 * Starts presence with the device's own session, so two devices of one person appear separately.
 */
const appearsOn = (device: Device) => {
  const { presenceService, requireSession } = device.app;
  const { userId, deviceId } = requireSession();
  presenceService.start(userId, deviceId);
};

/** The presence that the watcher sees while the chat with the other person is on the screen. */
function watch(watcher: Person, other: Person) {
  const { usePresenceStore, watchPresence } = watcher.phone.app;
  const end = watchPresence(other.id);
  const seen = () => usePresenceStore.getState()[other.id];
  const isOnline = () => seen()?.online ?? false;
  /** Each change of the online status. */
  const changes: boolean[] = [];
  // The listener runs on any change of the store, so a value is added only if it differs from the
  // last. An empty list counts as offline, which makes true the first possible entry.
  usePresenceStore.subscribe(
    () => isOnline() !== (changes.at(-1) ?? false) && changes.push(isOnline()),
  );
  return { end, changes, isOnline, lastSeenAt: () => seen()?.lastSeenAt };
}

test('people see each other go online and offline, on any of their devices', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  await asha.startsChat(bela);
  const tablet = await asha.addsDevice();
  // A watch looks again whenever this channel joins. That lets it join the presence topic again
  // after the network returns.
  bela.phone.app.userChannel.start(bela.id);
  const { changes, lastSeenAt } = watch(bela, asha);

  appearsOn(asha.phone);
  appearsOn(tablet);
  const topic = () =>
    bela.phone.app.supabase.getChannels().find(({ topic }) => topic.includes('presence'));
  // Each device has its own key in the topic, so two keys mean that both have appeared.
  await expect.poll(() => Object.keys(topic()?.presenceState() ?? {})).toHaveLength(2);
  // The second device adds no entry, because the person was already online.
  expect(changes).toEqual([true]);
  asha.phone.setInForeground(false);
  // Waits until the phone has left. Only the tablet then keeps the person online, so the one false
  // that follows comes from the tablet.
  await expect.poll(() => asha.phone.app.supabase.getChannels()).toEqual([]);
  tablet.setInForeground(false);
  await expect.poll(() => changes).toEqual([true, false]);
  await expect.poll(lastSeenAt).toBeTruthy();
  tablet.setInForeground(true);
  await expect.poll(() => changes).toEqual([true, false, true]);

  bela.phone.setNetwork(offline);
  await expect.poll(() => changes).toEqual([true, false, true, false]);
  bela.phone.setNetwork(online);
  await expect.poll(() => changes).toEqual([true, false, true, false, true]);
});

test('a person who answers a stranger is shown to them as online from then on', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  // Set before the watch begins, so that even its first attempt to join would be recorded.
  const join = vi.spyOn(asha.phone.app.supabase, 'channel');
  const { isOnline } = watch(asha, bela);
  await asha.sends(chat, 'Hello!');
  await bela.seesInList(chat, { unreadCount: 1 });
  // The server would refuse to join, which blocks the connection for seconds.
  expect(join).not.toHaveBeenCalledWith(`presence:${bela.id}`, expect.anything());
  // The watch asks for permission again when a message from the watched person arrives, so the
  // answer leads to a join without waiting for the next refresh.
  await bela.sends(chat, 'Who are you?');
  await expect.poll(isOnline).toBe(true);
});

test('a person who is blocked while the chat is open no longer sees the other online', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  await asha.startsChat(bela);
  appearsOn(asha.phone);
  const { isOnline, changes } = watch(bela, asha);
  await expect.poll(isOnline).toBe(true);
  await asha.phone.app.conversationRepository.blockUser(bela.id);
  // As long as REFRESH_MS, after which a watch asks again whether it may see the person. A refusal
  // makes it leave the topic.
  bela.phone.waits(60_000);
  await expect.poll(() => bela.phone.app.supabase.getChannels()).toEqual([]);
  expect(changes).toEqual([true, false]);
});

test('people who hide their presence are not shown as online or last seen', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  await asha.startsChat(bela);
  await asha.phone.app.updatePrivacySettings({ showOnline: false, lastSeen: 'nobody' });
  appearsOn(asha.phone);
  const seen = watch(bela, asha);
  expect(asha.phone.app.supabase.getChannels()).toEqual([]);
  // If the server answers null, that equals the offline default and no entry is stored. The time
  // is therefore undefined, not null.
  expect([seen.isOnline(), seen.lastSeenAt()]).toEqual([false, undefined]);

  // The service reacts to the changed setting itself, so presence isn't started again.
  await asha.phone.app.updatePrivacySettings({ showOnline: true });
  await expect.poll(() => asha.phone.app.supabase.getChannels()).toHaveLength(1);
  await asha.phone.app.updatePrivacySettings({ showOnline: false });
  await expect.poll(() => asha.phone.app.supabase.getChannels()).toEqual([]);
});

test('screens that show the same person share one watch', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  await asha.startsChat(bela);
  appearsOn(asha.phone);
  const [header, profile] = [watch(bela, asha), watch(bela, asha)];
  await expect.poll(header.isOnline).toBe(true);
  expect(bela.phone.app.supabase.getChannels()).toHaveLength(1);
  // The count of screens drops from 2 to 1, which keeps the shared watch running.
  header.end();
  expect(profile.isOnline()).toBe(true);
  profile.end();
  // Ending the last watch removes the entry from the store at once, while the channel may close a
  // little later and is polled.
  expect(profile.isOnline()).toBe(false);
  await expect.poll(() => bela.phone.app.supabase.getChannels()).toEqual([]);
});

test('signing out updates when the person was last seen', async () => {
  const [asha, bela] = await people('asha', 'bela');
  await asha.startsChat(bela);
  // Asks the server directly, because a watch would only refresh its stored value from time to
  // time.
  const question = { p_user_id: asha.id };
  const lastSeen = async () =>
    (await bela.phone.app.supabase.rpc('get_last_seen', question).throwOnError()).data;
  // Waits for a first value, so that the comparison after signing out is between two stored times.
  await expect.poll(lastSeen).toBeTruthy();
  const before = await lastSeen();
  await asha.account.logout();
  expect(await lastSeen()).not.toBe(before);
});
