/*
 * Checks what happens on a phone when its account ends, either from elsewhere or through its own
 * logout. Simulated people use the app against a backend, whose address and key are fetched once
 * for the whole file. The first test ends the account remotely in three states of the app and
 * expects a sign-out that leaves the cached chats in place. The second fills the stores with
 * recognizable texts, logs out while requests are pending, and searches the stores for those texts
 * before and after. Its order matters: the texts must be found first, or their absence later would
 * prove nothing.
 */
import { createClient } from '@supabase/supabase-js';
import { expect, test } from 'vitest';
import { askService } from '../../test/askService.ts';
import type { Device } from '../../test/device.ts';
import { offline, online } from '../../test/network.ts';
import { type Person, people } from '../../test/person.ts';
import { allowWarnings } from '../../test/warnings.ts';

const { address, secretKey } = await askService('backend');
const operator = createClient(address, secretKey, { auth: { persistSession: false } }).auth.admin;
const REFUSED = /not signed in|Unauthorized|channel error|could not join/i;

/**
 * The keys must match the first column of the table below, because a key that is not found here
 * would end nothing. Neither way uses the phone itself: the tablet revokes the phone's device id,
 * and the operator deletes the whole account.
 */
const ENDINGS: Record<string, (asha: Person, tablet: Device) => Promise<unknown>> = {
  'logged out': (asha, tablet) =>
    tablet.app.authRepository.revokeDevice(String(asha.account.deviceId)),
  deleted: (asha) => operator.deleteUser(asha.id),
};

test.for([
  ['deleted', 'in a call'],
  ['deleted', 'without a line'],
  ['deleted', 'closed'],
  ['logged out', 'in a call'],
  ['logged out', 'without a line'],
  ['logged out', 'closed'],
] as const)(
  'if the account is %s while the app is %s, the app signs out and keeps its chats',
  async ([ending, moment]) => {
    allowWarnings(REFUSED);
    const [asha, bela] = await people('asha', 'bela');
    const { phone, id } = asha;
    const tablet = await asha.addsDevice();
    await asha.account.initialize();
    const chat = await asha.startsChat(bela);
    await asha.opens(chat);
    await asha.sends(chat, 'Hello');
    // Waiting until Bela has the message proves that it was delivered before the account ends. Her
    // list is compared with the same message at the end.
    await bela.seesInList(chat, { lastMessage: { content: 'Hello' } });
    await asha.chats.load();
    if (moment === 'in a call') await calls(asha, bela, chat);
    if (moment === 'without a line') phone.setNetwork(offline);
    if (moment === 'closed') phone.kill();

    // Check both at the same time, because an ended call is only shown for a moment.
    await Promise.all([
      ENDINGS[ending]?.(asha, tablet),
      moment === 'in a call' && bela.seesCall({ status: 'ended' }),
    ]);
    // The line must be back before a closed app restarts, because an app that was offline or
    // closed can only learn from the backend that its account has ended.
    phone.setNetwork(online);
    if (moment === 'closed') await asha.restarts();
    await asha.chats.load();

    // Polled, because the app signs out in its own time after it has been refused.
    await expect.poll(() => asha.account.isAuthenticated).toBe(false);
    await bela.seesInList(chat, { lastMessage: { content: 'Hello' } });
    // Opens the database under the account's id again, to read what the sign-out left on the
    // phone.
    phone.app.databaseService.open(id);
    expect(await phone.app.databaseService.getCachedConversations()).toMatchObject([{ id: chat }]);
  },
);

test('after signing out, no requests are sent, and the next person sees no old data', async () => {
  allowWarnings(REFUSED);
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const { phone, id } = asha;
  const { app } = phone;
  const chat = await asha.startsChat(bela);
  await usesEverything(asha, bela, chat);
  const traces = ['of Asha', chat, id, bela.id, '"lastSeen":"nobody"', '🦚'];
  // `shownOf` keeps the order of the texts it is given, so equality means that each one was found.
  expect(shownOf(phone, traces)).toEqual(traces);

  // These requests are pending during the sign-out, and get their responses too late.
  const late = Promise.withResolvers<void>();
  // Holds every request until `late` resolves. That happens only after `leaving` is awaited, so
  // the logout has to finish without a response from the network.
  phone.setNetwork((send) => late.promise.then(send));
  const recoveryKey = app.generateRecoveryKey(await app.getSodium());
  // `allSettled`, because requests that outlive the sign-out may fail, and a rejection must not
  // end the test.
  const underWay = Promise.allSettled([
    asha.sends(chat, 'Last words of Asha'),
    app.backups.setupBackup(id, { recoveryKey }),
    app.uploadEncryptedBytes(new Uint8Array(10), chat, { mimeType: 'image/png' }),
    app.useChannelsStore.getState().loadMine(),
    app.useStoriesStore.getState().reload(),
    asha.chats.load(),
  ]);
  const leaving = asha.account.logout();
  // Each poll first lets time pass on the phone. `??` then reads the sign-in state, provided that
  // `waits` returns nothing.
  await expect.poll(() => phone.waits(3000) ?? asha.account.isAuthenticated).toBe(false);
  await leaving;

  // Counting starts before the held requests are released. Those already wait inside the earlier
  // function, so only requests that begin after the sign-out are counted.
  let requests = 0;
  phone.setNetwork((send) => {
    requests++;
    return send();
  });
  late.resolve();
  await underWay;
  // Leaving the app and coming back gives it a reason to refresh, which must cause no request now.
  phone.setInForeground(false);
  phone.setInForeground(true);
  await phone.waitsForAll();
  expect(requests).toBe(0);
  expect(phone.hasSocket).toBe(false);
  expect(shownOf(phone, traces)).toEqual([]);

  // Chitra signs in on the same phone, so `asha` stands for the device from here on.
  await asha.account.login(chitra.email, chitra.password);
  asha.startsApp();
  await asha.chats.load();
  expect(shownOf(phone, traces)).toEqual([]);

  // The draft was gone from the store after the sign-out, yet it has to return with its owner.
  await asha.account.logout();
  await asha.account.login(asha.email, asha.password);
  expect(app.useChatPrefsStore.getState().drafts).toEqual({ [chat]: 'Draft of Asha' });
});

/**
 * Returns only when the call is connected. Bela must see it ringing before she can accept it.
 */
async function calls(asha: Person, bela: Person, chat: string) {
  await asha.phone.app.callService.startCall({
    conversationId: chat,
    peerId: bela.id,
    peerName: 'Bela',
    callType: 'voice',
  });
  await bela.seesCall({ status: 'ringing' });
  await bela.phone.app.callService.acceptCall();
  await asha.seesCall({ status: 'connected' });
}

/**
 * Leaves at least one trace of Asha in each feature it touches. The call is started last and is
 * still connected on return, so the logout also meets a running call.
 */
async function usesEverything(asha: Person, bela: Person, chat: string) {
  const { app } = asha.phone;
  await asha.opens(chat);
  await asha.sends(chat, 'Words of Asha');
  app.watchPresence(bela.id);
  app.useChatPrefsStore.getState().setDraft(chat, 'Draft of Asha');
  app.useChatPrefsStore.getState().setFavorite(chat, true);
  app.rememberEmoji('🦚');
  app.useMediaShelf.getState().addRecentEmoji('🦚');
  await app.updatePrivacySettings({ lastSeen: 'nobody' });

  await app.useGroupStore.getState().load(await asha.startsGroup('Group of Asha', bela));
  await app.communityRepository.create('Community of Asha', null);
  await app.useCommunitiesStore.getState().loadMine();
  const handle = asha.username;
  await app.channelRepository.create({
    name: 'Channel of Asha',
    handle,
    description: null,
    visibility: 'public',
  });
  await app.useChannelsStore.getState().loadMine();
  app.startStoriesLive();
  await app.useStoriesStore.getState().reload();

  app.startSpaces({ id: asha.id, email: asha.email });
  await expect.poll(() => app.useSpacesStore.getState().ready).toBe(true);
  // Read only after `ready`, because `getState` returns a snapshot that would not gain a backend
  // later.
  const spaces = app.useSpacesStore.getState();
  await spaces.backend?.createSpace({
    name: 'Space of Asha',
    templateId: 'blank',
    mode: 'private',
  });
  await spaces.reload();
  spaces.setMyStatus('idle', 'Status of Asha');
  await calls(asha, bela, chat);
}

/** Stores that keep the data of each account under its id. */
const BY_ACCOUNT = ['useBackupStore', 'useStickerStore'];

/** Returns those of the texts that any store contains. */
function shownOf({ app }: Device, texts: string[]): string[] {
  // Exports without `getState` give undefined here, and `Object` keeps an export that is null from
  // throwing.
  const states = Object.entries(app)
    .filter(([name]) => !BY_ACCOUNT.includes(name))
    .map(([, store]) => Object(store).getState?.());
  // `JSON.stringify` throws on a bigint, so those values are left out. As the search runs on JSON
  // text, a trace can span a key and its value, such as `"lastSeen":"nobody"`.
  const all = JSON.stringify(states, (key, value) =>
    key === 'backend' || typeof value === 'bigint' ? undefined : value,
  );
  return texts.filter((text) => all.includes(text));
}
