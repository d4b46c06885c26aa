import { expect, test } from 'vitest';
import { parseQrPayload } from '@/contacts/qr/qrTexts';
import type { ScannedCode } from '@/devices/handOff';
import { seesTexts, spaceWith, started } from '@/spaces/backend/hosted/actors.fixture';
import { Person, people } from '../../test/person';
import { onServer } from '../../test/sharedDatabase';
import { expectWarnings } from '../../test/warnings';

const UNREAD = 'This message was sent before this device was linked.';
const LOCKED = expect.stringMatching(/^🔒 \*Locked for now\./);

const scan = <Kind extends ScannedCode['kind']>(qr: string) =>
  parseQrPayload(qr) as ScannedCode<Kind>;

/**
 * The ways to bring a person's history to another device. Each returns the person with the app
 * running there.
 */
const WAYS = {
  async linked(old: Person) {
    const fresh = new Person(old.name, undefined, old.username);
    let phase = '';
    const session = new fresh.phone.app.NewDeviceLinkSession((state) => {
      phase = state.phase;
      if (state.phase === 'waiting') void old.phone.app.approveLinkAndSendHistory(scan(state.qr));
    });
    void session.start();
    const hurry = () => {
      for (const pause of [1500, 2000]) fresh.phone.waits(pause);
      return phase;
    };
    await expect.poll(hurry).toBe('done');
    session.stop();
    fresh.startsApp();
    return fresh;
  },

  async moved(old: Person) {
    const fresh = await old.takesTablet();
    const receiver = new fresh.phone.app.TransferReceiver();
    await old.phone.app.approveTransferAndSend(scan((await receiver.prepare()).qr));
    await receiver.receive();
    return fresh;
  },

  restored: async (old: Person) => (await backsUp(old))(),
};

/** Creates a backup. Returns a function that restores it on a new device. */
async function backsUp(old: Person) {
  const { backups, generateRecoveryKey, getSodium } = old.phone.app;
  const [id, recoveryKey] = [old.id, generateRecoveryKey(await getSodium())];
  await backups.setupBackup(id, { recoveryKey });
  return async () => {
    const fresh = await old.takesTablet();
    const { app } = fresh.phone;
    await app.backups.restoreBackup(id, await app.downloadBackup(id), { recoveryKey });
    return fresh;
  };
}

async function opensGroup(who: Person, group: string) {
  await who.opens(group);
  who.phone.app.followGroup(group, () => {});
}

async function loadsStories(who: Person) {
  const { getState } = who.phone.app.useStoriesStore;
  await getState().reload();
  return getState().stories.map(({ payload, error }) => Object(payload).text ?? error);
}

const postsStory = (who: Person, text: string) =>
  who.phone.app.useStoriesStore
    .getState()
    .post({ kind: 'text', text, bg: '#1F4E40', font: 'sans' });

test.for(['linked', 'moved', 'restored'] as const)(
  'a %s device can use groups, polls, stories, channels and private spaces without the old device',
  async (way) => {
    const [asha, bela] = await people('asha', 'bela');
    const chat = await asha.startsChat(bela);
    const group = await asha.startsGroup('Hikers', bela);
    await bela.seesInList(group, { groupName: 'Hikers' });
    await bela.sends(chat, 'hello');
    await Promise.all([asha, bela].map((who) => opensGroup(who, group)));
    await bela.messages.setScreenProtection(group, true);
    const opts = ['rice', 'dosa'].map((text) => ({ id: text, text }));
    const poll = await bela.messages.send(group, {
      t: 'poll',
      poll: { q: 'Lunch?', opts, multi: false },
    });
    await bela.phone.app.attachmentService.vote(poll, ['rice']);
    const votesOn = (who: Person) =>
      expect.poll(async () => {
        const { votes = {} } = Object(
          (await who.phone.app.databaseService.getMessage(poll.id))?.ext,
        );
        return [bela, asha].map(({ id }) => votes[id]?.opts);
      });
    await votesOn(asha).toEqual([['rice'], undefined]);
    await bela.chats.load();
    await postsStory(bela, 'Before');
    const { channelRepository, communityRepository } = asha.phone.app;
    const channel = await channelRepository.create({
      name: 'News',
      handle: `news_${asha.id.slice(0, 8)}`,
      description: null,
      visibility: 'private',
    });
    await channelRepository.publish(channel, {
      id: crypto.randomUUID(),
      body: 'first',
      image: null,
    });
    const community = await communityRepository.create('Valley', null);
    await communityRepository.linkGroup(community, group);
    const [owner, member] = await Promise.all([started(asha), started(bela)]);
    const { general } = await spaceWith('private', owner, member);
    await owner.says(general, 'old');
    await expect.poll(() => member.reads(general)).toEqual(['old']);
    member.store.teardown();

    const fresh = await WAYS[way](asha);
    asha.phone.kill();
    const { app } = fresh.phone;

    await opensGroup(fresh, group);
    await Promise.all([fresh.sends(group, 'moved in'), app.attachmentService.vote(poll, ['dosa'])]);
    await bela.sends(group, 'welcome');
    const history = ['bela turned on screenshot protection', '📊 Lunch?'];
    await fresh.sees(group, 'You created the group', ...history, 'moved in', 'welcome');
    for (const who of [fresh, bela]) await votesOn(who).toEqual([['rice'], ['dosa']]);
    expect(app.useScreenProtectionStore.getState().chats).toEqual({ [group]: true });

    await postsStory(bela, 'After');
    await postsStory(fresh, 'Mine');
    const [before, ...later] = await loadsStories(fresh);
    expect(before).toBe('This story was shared before this device was linked.');
    expect(later).toEqual(['After', 'Mine']);
    expect(await loadsStories(bela)).toEqual(['Before', 'After', 'Mine']);

    await app.channelRepository.publish(channel, {
      id: crypto.randomUUID(),
      body: 'second',
      image: null,
    });
    expect((await app.channelRepository.loadPosts(channel)).posts).toHaveLength(2);
    const announcements =
      (await app.communityRepository.details(community))?.announcementsConversationId ?? '';
    await fresh.sends(announcements, 'to all');
    await bela.seesInList(announcements, { lastMessage: { content: 'to all' } });

    // At first, nobody who has the key is online.
    const actor = await started(fresh);
    await actor.store.loadMessages(general);
    await seesTexts(actor, general).toEqual([LOCKED]);
    await member.starts();
    await seesTexts(actor, general).toEqual(['old']);
    await actor.says(general, 'new');
    expect(await member.reads(general)).toEqual(['old', 'new']);
  },
);

test('messages that are newer than a restored backup are marked, and resent by other members', async () => {
  const [asha, bela, chandra] = await people('asha', 'bela', 'chandra');
  const group = await asha.startsGroup('Hikers', bela, chandra);
  const left = await bela.startsGroup('Left', asha);
  await asha.opens(group);
  await bela.messages.setScreenProtection(group, true);
  const notice = 'bela turned on screenshot protection';
  await asha.sees(group, notice);
  await bela.sends(left, 'farewell');
  await asha.seesInList(left, { lastMessage: { content: 'farewell' } });
  const restores = await backsUp(asha);
  await bela.sends(group, 'from bela');
  await asha.sees(group, notice, 'from bela');
  await asha.sends(group, 'from the lost phone');
  await asha.phone.app.groupRepository.leave(left);
  await asha.phone.app.messageRepository.markReceipt(group, 'read');
  asha.phone.kill();
  await chandra.sends(group, 'from chandra');
  chandra.phone.kill();

  const fresh = await restores();
  expect(fresh.chats.conversations).toMatchObject([
    { id: group, unreadCount: 1, lastMessage: { messageType: 'unavailable' } },
    { id: left, hasLeft: true },
  ]);
  await fresh.opens(group);
  await fresh.sees(group, notice, UNREAD, UNREAD, UNREAD);
  await fresh.phone.app.requestResends(group);
  await fresh.sees(group, notice, 'from bela', UNREAD, UNREAD);
  await chandra.restarts();
  chandra.startsApp();
  await fresh.sees(group, notice, 'from bela', UNREAD, 'from chandra');
});

test('a device without published keys is skipped, and requests the message itself', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const group = await asha.startsGroup('Hikers', bela);
  const fresh = await asha.takesTablet();
  await fresh.opens(group);
  const { deviceId } = fresh.phone.app.requireSession();
  const unpublishes = () =>
    onServer((query) =>
      query(
        `update public.device_keys set signed_prekey = null
         where device_id = $1 and signed_prekey is not null returning 1`,
        [deviceId],
      ),
    );
  await expect.poll(unpublishes).toHaveLength(1);

  expectWarnings(/no prekey bundle/);
  await bela.sends(group, 'too early');
  await fresh.sees(group, 'too early');
});
