/*
 * Tests the group store on whole devices with a controllable network: what it shows while a change
 * is on its way, after a refusal, when part of a load fails and when the account changes in
 * between. The last test covers picking a group photo, which doesn't involve the store.
 */
import { expect, test } from 'vitest';
import { Device } from '../../test/device.ts';
import { holdsAnswers, refuses } from '../../test/network.ts';
import { person } from '../../test/person.ts';

const NEW_INVITE = { expiresInSeconds: null, maxUses: null, requiresApproval: false };

test('a setting is restored if the backend refuses its change, and a dismissed admin no longer sees invite links', async () => {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  const id = await asha.startsGroup('Hikers', bela);
  const { groupRepository } = asha.phone.app;
  await groupRepository.setRole(id, bela.id, 'admin');
  await groupRepository.createInvite(id, NEW_INVITE);
  const { load, setPermission } = bela.phone.app.useGroupStore.getState();
  // Reads the state anew on each call, because every write replaces the groups object.
  const shown = () => bela.phone.app.useGroupStore.getState().groups[id];
  await load(id);
  expect(shown()?.invites).toHaveLength(1);

  // Changed from the other phone, so this store still takes its person for an admin and tries the
  // change.
  await groupRepository.setRole(id, bela.id, 'member');
  const switching = setPermission(id, 'onlyAdminsSend', true);
  // Checked before waiting for the backend, which shows that the new value doesn't depend on an
  // answer.
  expect(shown()?.details?.settings.onlyAdminsSend).toBe(true);
  await expect(switching).rejects.toThrow('Only admins');
  expect(shown()?.details?.settings.onlyAdminsSend).toBe(false);
  // The refused change only restored the setting. It takes a new load to notice the lost role and
  // empty the list of links.
  await load(id);
  expect(shown()?.invites).toEqual([]);
});

// Each row pairs the address that fails with the lists that must remain. An empty object matches
// any single entry.
test.for([
  [/group_invites/, { invites: [], requests: [{}] }],
  [/group_join_requests/, { invites: [{}], requests: [] }],
] as const)('if only %s fails to load, admins still see the other list', async (row) => {
  const [failing, expected] = row;
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  const id = await asha.startsGroup('Hikers');
  const { groupRepository, useGroupStore } = asha.phone.app;
  // With approval required, opening the link leaves a pending request, so both lists have one
  // entry to load.
  const link = await groupRepository.createInvite(id, { ...NEW_INVITE, requiresApproval: true });
  await bela.phone.app.groupRepository.joinViaInvite(link.token);

  asha.phone.setNetwork(async (send) => {
    // The request is sent first, because its address is read from the answer. Only a matching
    // answer is replaced by a refusal.
    const answer = await send();
    return failing.test(answer.url) ? refuses(403)(send) : answer;
  });
  await useGroupStore.getState().load(id);
  // load ends at the first failure, so the other list may arrive a little later.
  await expect.poll(() => useGroupStore.getState().groups[id]).toMatchObject(expected);
});

test('a late response does not show the previous account’s group to the next account', async () => {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  const { phone } = asha;
  const id = await asha.startsGroup('Hikers');
  // Holds back two answers of procedures: the list of links, which load requests after the
  // details, and the new link.
  const line = holdsAnswers(/rpc/, 2);
  phone.setNetwork(line.network);
  const { load, createInvite } = phone.app.useGroupStore.getState();
  const late = [load(id), createInvite(id, NEW_INVITE)];
  // Both requests must be on their way before the account changes, or the test would prove
  // nothing.
  await expect.poll(line.held).toBe(2);

  await asha.account.logout();
  await asha.account.login(bela.email, bela.password);
  line.release();
  // It doesn't matter whether the late calls succeed or fail, only that they have ended before the
  // state is read.
  await Promise.allSettled(late);
  expect(phone.app.useGroupStore.getState().groups).toEqual({});
});

test('a group photo is cropped to the middle of the picked photo, and its temporary copy is deleted', async () => {
  const { app, values } = new Device();
  expect(await app.pickAvatarDataUri()).toBeNull();
  const copy = app.cacheFolder.file('picked.jpg');
  await copy.write('400 x 300');
  values.set('picked file', JSON.stringify({ uri: copy.uri, width: 400, height: 300 }));

  const picture = await app.pickAvatarDataUri();
  // In this test, the text after /9j/ is JSON that tells how the picture was made. From 400 x 300,
  // the largest square has a side of 300 and starts at (400 - 300) / 2 = 50.
  expect(JSON.parse(atob(picture?.split(',/9j/')[1] ?? ''))).toEqual({
    side: 256,
    quality: 0.7,
    part: { originX: 50, originY: 0, width: 300, height: 300 },
  });
  expect(copy.exists).toBe(false);
  // A refused permission throws, unlike a cancelled choice, which gives null as above.
  values.set('refused source', 'library');
  await expect(app.pickAvatarDataUri()).rejects.toThrow('Allow photo library access');
});
