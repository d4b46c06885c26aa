/*
 * Runs several simulated devices against a real server and checks what each person's store shows
 * after somebody else has acted. Most tests start from the shared setup of two members in one
 * community space, let one of them act through `does`, and poll the other's store until the change
 * has arrived. Networks that lose, hold or refuse answers, clocks that are moved and direct
 * database queries produce the cases that would otherwise need bad luck or long waits. A step
 * often waits for an earlier change to arrive first, because later checks would otherwise race
 * with it.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { holdsAnswers, losesAnswers, offline, online, refuses } from '../../../../test/network.ts';
import { person } from '../../../../test/person.ts';
import { onServer } from '../../../../test/sharedDatabase.ts';
import { allowWarnings } from '../../../../test/warnings.ts';
import { FOR_MEMBER, FOR_ROLE } from '../../model/channel';
import { NONE, P } from '../../model/permissions';
import { myVoiceState } from '../../state/spacesState';
import type { Actor } from '../scenarios/cast';
import { actorOf, seesTexts, spaceWith, started } from './actors.fixture';

// How changes by one person reach the others without reloading.

async function two() {
  const [ashas, belas] = await Promise.all([person('Asha'), person('Bela')]);
  const [asha, bela] = await Promise.all([started(ashas), started(belas)]);
  const space = await spaceWith('community', asha, bela);
  // Returns only once Bela's store has the channel, so that a test can use it on her side at once.
  const newChannel = async (name: string, type: 'text' | 'voice' = 'text') => {
    const channel = await asha.does.createChannel({ spaceId: space.spaceId, type, name });
    await bela.seesChannel(channel).toBeDefined();
    return channel.id;
  };
  // The names of the realtime topics that Bela's phone holds at this moment. They show what it
  // listens to, which the store alone does not reveal.
  const topicsOfBela = () => belas.phone.app.supabase.getChannels().map(({ subTopic }) => subTopic);
  return { ashas, belas, asha, bela, newChannel, topicsOfBela, ...space };
}

test('retrying to create something in a space after a lost response creates it only once', async () => {
  const ashas = await person('Asha');
  const asha = await started(ashas);
  // The first attempt has to fail for the caller although the server may have carried it out. The
  // second runs on a working network, and its result is compared with what the server holds.
  async function triesTwice<Made>(create: () => Promise<Made>) {
    ashas.phone.setNetwork(losesAnswers);
    await expect(create()).rejects.toThrow();
    ashas.phone.setNetwork(online);
    return create();
  }
  const club = { name: 'Club', mode: 'community', templateId: 'blank' } as const;
  const { id, systemChannelId } = await triesTwice(() => asha.does.createSpace(club));
  expect((await asha.does.listSpaces()).map((space) => space.id)).toEqual([id]);
  // After a success, the same input makes a second space. A retry is therefore not recognised by
  // its content alone, and people can still create two things with equal names.
  expect((await asha.does.createSpace(club)).id).not.toBe(id);

  const post = { parentChannelId: systemChannelId ?? '', name: 'Maps', content: 'Which way?' };
  const thread = await triesTwice(() => asha.does.createThread(post));
  const { channels } = await asha.does.getSnapshot(id);
  // A count of 1 shows that the retry did not post the thread's first message again either.
  expect(channels.filter(({ name }) => name === 'Maps')).toMatchObject([
    { id: thread.id, messageCount: 1 },
  ]);
  expect((await asha.does.createThread(post)).id).not.toBe(thread.id);

  const title = { parentChannelId: systemChannelId ?? '', name: 'Only a title' };
  const titled = await triesTwice(() => asha.does.createThread(title));
  const { spaceFiles } = ashas.phone.app;
  const folder = await triesTwice(() => spaceFiles.createFolder(id, null, 'Photos'));
  expect((await spaceFiles.list(id)).entries).toEqual([folder]);

  const room = await triesTwice(() =>
    asha.does.createChannel({ spaceId: id, type: 'text', name: 'tides' }),
  );
  const role = await triesTwice(() => asha.does.createRole(id, { name: 'Sailor' }));
  const snapshot = await asha.does.getSnapshot(id);
  // Collects the ids of all entries with a name, so a duplicate would show up as a second id in
  // the list.
  const idsOf = (all: { id: string; name: string }[], wanted: string) =>
    all.flatMap((one) => (one.name === wanted ? one.id : []));
  expect(idsOf(snapshot.channels, 'tides')).toEqual([room.id]);
  expect(idsOf(snapshot.channels, 'Only a title')).toEqual([titled.id]);
  expect(idsOf(snapshot.roles, 'Sailor')).toEqual([role.id]);
});

test('messages, edits, deletions and typing arrive live, and forged events on the topic change nothing', async () => {
  const { ashas, asha, bela, general } = await two();
  // Asha needs the channel open as well, because her own topic for it is used below to send the
  // forged events.
  await Promise.all([asha, bela].map(({ store }) => store.loadMessages(general)));
  // Each poll sends the typing signal again, so one that goes out before Bela's phone is listening
  // does not fail the test.
  const typing = () => {
    asha.does.sendTyping(general);
    return bela.store.typing[general];
  };
  await expect.poll(typing).toHaveProperty(asha.id);
  const kept = await asha.says(general, 'one');
  const gone = await asha.says(general, 'two');
  await seesTexts(bela, general).toEqual(['one', 'two']);

  const topic = ashas.phone.app.supabase
    .getChannels()
    .find(({ subTopic }) => subTopic === `spch:${general}`);
  // These go out as plain broadcasts from a member's own connection, past the server's procedures.
  // The first three carry real ids, so a client that believed them would change the text of 'one',
  // drop it or drop the space. The last mixes a real id with an unknown one, a malformed one and
  // null.
  for (const payload of [
    { type: 'message.upsert', message: { ...kept, content: 'forged' } },
    { type: 'message.remove', channelId: general, messageId: kept.id },
    { type: 'space.remove', spaceId: kept.spaceId },
    { type: 'messages.changed', messageIds: [kept.id, randomUUID(), 'nonsense', null] },
  ])
    await topic?.send({ type: 'broadcast', event: 'ev', payload });
  // A genuine edit follows the forged events. When 'three' arrives, the list must still begin with
  // an unchanged 'one'.
  await asha.does.editMessage(gone.id, general, 'three');
  await seesTexts(bela, general).toEqual(['one', 'three']);
  await asha.does.deleteMessage(gone.id, general);
  await seesTexts(bela, general).toEqual(['one']);
});

test('messages are unread from the time of joining, also in later channels, and each mention counts once', async () => {
  const { asha, bela, spaceId, code, general, newChannel } = await two();
  const later = await newChannel('later');
  // Sent before Chand joins, so it has to become his last read message, although he has never
  // opened this channel.
  const before = await asha.says(later, 'before Chand');
  const chand = await started(await person('Chand'));
  await chand.does.acceptInvite(code);
  await chand.sees(spaceId, ({ loaded }) => loaded).toBe(true);
  await bela.store.loadMessages(general);
  // Bela is mentioned twice in one message, by id and through everyone, and must still get a count
  // of 1. Chand is reached only through everyone.
  await asha.says(general, `<@${bela.id}> @everyone`);
  await seesTexts(bela, general).toHaveLength(1);
  await asha.says(later, 'after Chand');

  const readOf = (actor: Actor, channelId: string) =>
    expect.poll(() => actor.store.readStates[channelId]);
  // The first round reads what live events have built up, the second what a new start loads. Both
  // ways have to give the same read states.
  for (const _ of ['as it happens', 'after a start']) {
    await readOf(chand, later).toMatchObject({ lastReadMessageId: before.id, mentionCount: 0 });
    await readOf(chand, general).toMatchObject({ mentionCount: 1 });
    // Bela was a member before this channel existed, so nothing in it counts as read and there is
    // no last read message.
    await readOf(bela, later).toMatchObject({ lastReadMessageId: null });
    await readOf(bela, general).toMatchObject({ mentionCount: 1 });
    await Promise.all([bela.starts(), chand.starts()]);
  }
});

test('a member whom a moderator moves to another voice channel stays connected there', async () => {
  const { asha, bela, spaceId, newChannel } = await two();
  const [quiet, loud] = [await newChannel('quiet', 'voice'), await newChannel('loud', 'voice')];
  await bela.store.joinVoice(quiet);
  await asha.does.moderateVoice(spaceId, bela.id, { moveTo: loud });
  const roomOfBela = () => myVoiceState(bela.store)?.channelId;
  await expect.poll(roomOfBela).toBe(loud);
  // A target of null takes the member out of voice altogether, so no voice state of her own
  // remains.
  await asha.does.moderateVoice(spaceId, bela.id, { moveTo: null });
  await expect.poll(roomOfBela).toBeUndefined();
});

test('members who may view a private channel see its threads, new messages and mentions live', async () => {
  const { asha, bela, spaceId, topicsOfBela } = await two();
  const { id: staff } = await asha.does.createRole(spaceId, { name: 'Staff' });
  const hide = (name: string, ...allowRoleIds: string[]) =>
    asha.does.createChannel({ spaceId, type: 'text', name, isPrivate: true, allowRoleIds });
  // These two exist before Bela gets the role, and 'third' is created afterwards. Access has to
  // arrive live in both orders.
  const [first, second] = [await hide('first', staff), await hide('second', staff)];
  // No role is allowed here. Bela gets in only through the overwrite for her as a member.
  const other = await hide('other');
  await asha.does.setMemberRoles(spaceId, bela.id, [staff]);
  const third = await hide('third', staff);
  await asha.does.setOverwrite(other.id, {
    ...{ type: FOR_MEMBER, id: bela.id, allow: P.VIEW_CHANNEL, deny: NONE },
  });
  for (const channel of [first, second, other, third])
    await bela.seesChannel(channel).toBeDefined();
  // The thread has no permissions of its own in this call. Bela sees it because she may view its
  // parent channel.
  const thread = await asha.does.createThread({ parentChannelId: second.id, name: 'plans' });
  await bela.seesChannel(thread).toMatchObject({ name: 'plans' });
  await asha.does.updateChannel(thread.id, { name: 'new plans' });
  await bela.seesChannel(thread).toMatchObject({ name: 'new plans' });

  // Covers the three ways in: by role, by an overwrite for one member, and through the parent of a
  // thread.
  for (const { id } of [first, other, thread]) {
    const said = await asha.says(id, `<@${bela.id}>`);
    await expect.poll(() => bela.store.readStates[id]).toMatchObject({ mentionCount: 1 });
    await bela.seesChannel({ id, spaceId }).toMatchObject({ lastMessageId: said.id });
  }
  await bela.seesChannel(thread).toMatchObject({ messageCount: 1 });
  const views = () => topicsOfBela().filter((topic) => topic.startsWith('spview:'));
  // Four private channels and a thread are visible to Bela by now, yet they take up a single view
  // topic instead of one each.
  expect(views()).toHaveLength(1);

  // Without the role, the view topic has to go, and with it the thread in 'second'. The overwrite
  // on 'other' is not touched.
  await asha.does.setMemberRoles(spaceId, bela.id, []);
  await expect.poll(views).toEqual([]);
  await bela.seesChannel(thread).toBeUndefined();
});

test('in a forum for some members, editing a message keeps the post’s count, newest message and time', async () => {
  const { belas, asha, bela, spaceId } = await two();
  // Bela's clock runs an hour ahead, so an activity time taken from her phone would differ from
  // the message's own time below.
  belas.phone.clockAheadMs = 3_600_000;
  const forum = await asha.does.createChannel({
    spaceId,
    type: 'forum',
    name: 'help',
    isPrivate: true,
  });
  const allow = P.VIEW_CHANNEL;
  await asha.does.setOverwrite(forum.id, { type: FOR_MEMBER, id: bela.id, allow, deny: NONE });
  const post = await asha.does.createThread({
    parentChannelId: forum.id,
    name: 'Maps',
    content: 'Which way?',
  });
  await bela.seesChannel(post).toMatchObject({ messageCount: 1 });
  const newest = await asha.says(post.id, 'Any idea?');
  // The count of 2 is the post's opening message plus the reply. An edit must add nothing to it.
  const asItIs = {
    messageCount: 2,
    lastMessageId: newest.id,
    lastActivityAt: newest.createdAt,
  };
  await bela.seesChannel(post).toMatchObject(asItIs);
  await asha.does.editMessage(newest.id, post.id, 'Any ideas?');
  // Wait for the revision first. Without this, the next check could pass on the state from before
  // the edit.
  await bela.seesChannel(post).toMatchObject({ revision: 1 });
  await bela.seesChannel(post).toMatchObject(asItIs);
});

test('losing a channel or space also leaves its topics, and only a kicked member sees a notice', async () => {
  const { belas, asha, bela, spaceId, code, general, newChannel, topicsOfBela } = await two();
  // A second device of the same person shows whether leaving and being kicked also reach a device
  // that did nothing itself.
  const tablet = await started(belas, await belas.addsDevice());
  const plans = await newChannel('plans');
  for (const channelId of [general, plans]) await bela.store.loadMessages(channelId);
  // The overwrite is for the role that has the space's own id. It applies to Bela although she was
  // given no role.
  await asha.does.setOverwrite(plans, {
    type: FOR_ROLE,
    id: spaceId,
    allow: NONE,
    deny: P.VIEW_CHANNEL,
  });
  // The messages already loaded from the hidden channel must leave the store too, not just the
  // channel's entry.
  await expect.poll(() => Object.keys(bela.store.messages)).toEqual([general]);
  await expect
    .poll(topicsOfBela)
    .toEqual([`spuser:${bela.id}`, `space:${spaceId}`, `spch:${general}`]);

  await bela.does.leaveSpace(spaceId);
  // A change made after Bela has left. It must not bring the space back on her devices.
  await asha.does.updateSpace(spaceId, { name: 'Without Bela' });
  await asha.sees(spaceId, ({ members }) => members.length).toBe(1);
  // Leaving by choice removes the space from the tablet as well, but without a notice.
  await expect.poll(() => tablet.store).toMatchObject({ spaceOrder: [], toasts: [] });
  await expect.poll(topicsOfBela).toEqual([`spuser:${bela.id}`]);
  expect(bela.store).toMatchObject({ spaceOrder: [], toasts: [] });
  expect(bela.store.data).toEqual({});

  await bela.does.acceptInvite(code);
  // Both devices must have the space loaded again before the kick, or there would be nothing for
  // the tablet to lose.
  for (const device of [bela, tablet])
    await device.sees(spaceId, ({ loaded }) => loaded).toBe(true);
  await asha.does.kickMember(spaceId, bela.id);
  await expect
    .poll(() => tablet.store)
    .toMatchObject({ spaceOrder: [], toasts: [{ text: 'You were removed from this Space.' }] });
});

test('a status is shown across devices, survives reloading a space, and is hidden for invisible members', async () => {
  const { belas, asha, bela, spaceId } = await two();
  const shown = () => expect.poll(() => asha.store.users[bela.id]);
  await shown().toMatchObject({ displayName: 'Bela', status: 'online' });
  const device = await belas.addsDevice();
  const tablet = await started(belas, device);
  // The tablet's status wins over the phone's 'online', and the spaces around the activity are
  // trimmed.
  tablet.store.setMyStatus('dnd', ' Reading ');
  await shown().toMatchObject({ status: 'dnd', activity: 'Reading' });
  // Reloading the space fetches its members again, which must not reset the statuses that arrived
  // live, including Asha's own.
  await asha.store.refreshSpace(spaceId);
  expect(asha.store.users).toMatchObject({
    [bela.id]: { status: 'dnd' },
    [asha.id]: { status: 'online' },
  });
  // More changes than the service allows at once. The last one has to arrive in the end.
  for (let n = 1; n <= 8; n++) tablet.store.setMyStatus('dnd', `Chapter ${n}`);
  // Of the eight changes made in a row, those up to the third go out at once. The rest have to
  // wait, and only the last of them matters, so the test does not ask for chapters 4 to 7.
  await shown().toMatchObject({ activity: 'Chapter 3' });
  // Wait until the first of the last five changes is 31 seconds old.
  device.waits(21_000, 31_000);
  await shown().toMatchObject({ activity: 'Chapter 8' });
  // With the tablet gone, the phone's own presence is what remains: online and without an
  // activity.
  tablet.store.teardown();
  await shown().toMatchObject({ status: 'online', activity: null });
  bela.store.setMyStatus('invisible');
  await shown().toMatchObject({ status: 'offline' });
});

test('a person who has switched off "online" is never shown as online, not even while their phone starts', async () => {
  const { ashas, belas, asha, bela, spaceId, general } = await two();
  await asha.store.loadMessages(general);
  const shown = () => expect.poll(() => asha.store.users[bela.id]);
  const { phone } = belas;
  // The service allows only a few changes of presence within half a minute.
  for (const readReceipts of [false, true, false, true, false, true])
    await phone.app.updatePrivacySettings({ readReceipts });
  // The six changes before this one concern another setting. If each of them used up a change of
  // presence, this one would be held back and Bela would go on being shown as online.
  await phone.app.updatePrivacySettings({ showOnline: false });
  await shown().toMatchObject({ status: 'offline' });
  // The status is kept but not shown, not even in Bela's own store. It appears as soon as she
  // switches "online" back on.
  bela.store.setMyStatus('dnd', 'Reading');
  expect(bela.store.users[bela.id]).toMatchObject({ status: 'offline' });
  await phone.app.updatePrivacySettings({ showOnline: true });
  await shown().toMatchObject({ status: 'dnd', activity: 'Reading' });

  // The tablet switches "online" off while the phone is closed.
  bela.store.teardown();
  await shown().toMatchObject({ status: 'offline' });
  const tablet = await belas.addsDevice();
  await tablet.app.updatePrivacySettings({ showOnline: false });
  // Records Bela's status at every change of Asha's store. Polling could miss a short moment of
  // being online, but this list does not.
  const changes: unknown[] = [];
  ashas.phone.app.useSpacesStore.subscribe(({ users }) => changes.push(users[bela.id]?.status));
  await belas.restarts();
  // Holds back the answer with the settings, so the phone starts without knowing that the tablet
  // has switched "online" off.
  const line = holdsAnswers(/user_settings/);
  phone.setNetwork(line.network);
  const loading = phone.app.loadPrivacySettings();
  const again = actorOf(belas);
  await again.starts();
  await again.sees(spaceId, ({ loaded }) => loaded).toBe(true);
  // The space is loaded and a message gets through while the settings are still held back. This is
  // the time in which the phone could wrongly announce itself.
  await again.says(general, 'I am back');
  await expect.poll(() => asha.reads(general)).toContain('I am back');
  line.release();
  await loading;
  // A second message after the settings have arrived, so the record also covers the time after the
  // start.
  await again.says(general, 'for good');
  await seesTexts(asha, general).toContain('for good');
  // Comparing sets ignores how often the store changed. A single 'online' or undefined among the
  // recorded values would fail the test.
  expect(new Set(changes)).toEqual(new Set(['offline']));
});

test('after a reconnect, missed changes are loaded, and retrying a message that had arrived sends no second one', async () => {
  allowWarnings(/snapshot failed/);
  const { belas, asha, bela, spaceId, general } = await two();
  // A second space, to be deleted while Bela is offline, so that the reconnect also has to remove
  // something she still shows.
  const other = await spaceWith('community', asha, bela);
  const gone = await asha.says(general, 'deleted meanwhile');
  await bela.store.loadMessages(general);
  belas.phone.setNetwork(offline);
  await asha.does.deleteMessage(gone.id, general);
  await asha.says(general, `missed, <@${bela.id}>`);
  const channel = await asha.does.createChannel({ spaceId, type: 'text', name: 'new' });
  await asha.does.deleteSpace(other.spaceId);

  belas.phone.setNetwork(online);
  // One list checks both directions: the message deleted meanwhile is gone, and the missed one is
  // there.
  await seesTexts(bela, general).toEqual([`missed, <@${bela.id}>`]);
  await bela.seesChannel(channel).toBeDefined();
  await expect.poll(() => bela.store.spaceOrder).toEqual([spaceId]);
  await expect.poll(() => bela.store.readStates[general]?.mentionCount).toBe(1);

  // The message reaches the server but its answer is lost, so Bela's phone marks it as failed
  // although it was stored.
  belas.phone.setNetwork(losesAnswers);
  await bela.store.sendMessage(general, 'once');
  belas.phone.network = online;
  const failed = bela.store.messages[general]?.items.find((message) => message.failed);
  await bela.store.retryMessage(general, failed?.id ?? '');
  // The slice drops the message that was missed earlier. What is left must be a single 'once', not
  // the stored one and its retry.
  expect((await asha.reads(general)).slice(1)).toEqual(['once']);
  // Bela's own list has two entries as well, so the failed copy does not stay beside the stored
  // message.
  await seesTexts(bela, general).toHaveLength(2);
});

test.for([
  ['without a line', offline],
  ['with a server that fails', refuses(500)],
] as const)('a first load %s is retried automatically', async ([, network]) => {
  allowWarnings(/\[SessionService\]/);
  const { belas, spaceId } = await two();
  await belas.restarts();
  belas.phone.setNetwork(network);
  const bela = actorOf(belas);
  // Not awaited yet, because the start can only finish while the loop below moves the phone's
  // clock through the pauses.
  const starting = bela.starts();
  await expect
    .poll(() => {
      // The backend client retries three times, after these pauses.
      for (const pause of [1000, 2000, 4000]) belas.phone.waits(pause);
      return bela.store.ready;
    })
    .toBe(true);
  await starting;
  // The start ends as ready but without spaces. A failed load must not keep the app waiting
  // forever.
  expect(bela.store.spaceOrder).toEqual([]);

  belas.phone.network = online;
  // Moves the clock on so that the automatic retry comes due. Nothing in the test asks for a
  // reload.
  belas.phone.waits(10_000);
  await bela.sees(spaceId, ({ loaded }) => loaded).toBe(true);
  await expect.poll(() => bela.store.activeSpaceId).toBe(spaceId);
});

test('only the ten latest channels keep their topics, and others load missed messages when they are opened', async () => {
  const { asha, bela, general, newChannel, topicsOfBela } = await two();
  await bela.store.loadMessages(general);
  // With general, eleven channels are opened one after another, so general is the one used longest
  // ago when the tenth new channel is opened.
  for (let count = 0; count < 10; count++)
    await bela.store.loadMessages(await newChannel(`c${count}`));
  // Twelve topics are ten for channels, one for the person and one for the space.
  await expect.poll(topicsOfBela).toHaveLength(12);
  expect(topicsOfBela()).not.toContain(`spch:${general}`);
  // Nobody tells Bela's phone about this message, as it has left the topic. Opening the channel
  // again has to fetch it instead of showing the old list.
  await asha.says(general, 'meanwhile');
  await bela.store.loadMessages(general);
  await seesTexts(bela, general).toEqual(['meanwhile']);
});

test('a device that keeps reporting stays in voice, and one that has vanished is removed after 90 seconds', async () => {
  const { ashas, belas, asha, bela, spaceId } = await two();
  const room = asha.store.data[spaceId]?.channels.find(({ type }) => type === 'voice')?.id ?? '';
  for (const { does } of [asha, bela]) await does.joinVoice(room);
  // The killed phone stops reporting but never leaves the voice channel, so its row stays behind
  // on the server.
  belas.phone.kill();
  // Makes the reports of everyone in the space older instead of waiting, then runs the command of
  // the scheduled job directly, so the test does not depend on its schedule.
  const secondsPass = (seconds: number) =>
    onServer(async (query) => {
      await query(
        `update public.space_voice_states set alive_at = alive_at - $2 * interval '1 second' where space_id = $1`,
        [spaceId, seconds],
      );
      const [job] = await query<{ command: string }>(
        `select command from cron.job where jobname like '%from voice'`,
      );
      await query(job?.command ?? '');
    });
  const alive = () =>
    onServer((query) =>
      query(
        `select from public.space_voice_states where space_id = $1 and alive_at > now() - interval '30 seconds'`,
        [spaceId],
      ),
    );
  // Both reports are now about 60 seconds old, still under the limit, so both rows stay. Then
  // Asha's clock moves on and her phone reports again, which leaves one recent row.
  await secondsPass(60);
  ashas.phone.waits(28_000);
  await expect.poll(alive).toHaveLength(1);
  // Bela's last report is now at least 60 + 31 = 91 seconds old and passes the limit of 90. Asha's
  // is only a little over 31 seconds old, so she stays.
  await secondsPass(31);
  await asha.sees(spaceId, ({ voiceStates }) => voiceStates).toMatchObject([{ userId: asha.id }]);
});

test('the oldest of more than a thousand invites is still listed, to be revoked', async () => {
  const { asha, spaceId, code } = await two();
  // The rows are written directly, because a thousand calls would be slow. Appending a number to
  // the first code keeps the new codes distinct from it and from each other.
  await onServer((query) =>
    query(
      `insert into public.space_invites (code, space_id, inviter_id, max_uses, max_age_sec)
       select $3 || n, $1, $2, 0, 0 from generate_series(1, 1000) n`,
      [spaceId, asha.id, code],
    ),
  );
  const invites = await asha.does.listInvites(spaceId);
  // The total is 1000 new invites plus the first one. That one comes last in the list, so a result
  // cut off at a thousand would lose exactly this invite.
  expect([invites.length, invites.at(-1)?.code]).toEqual([1001, code]);
});
