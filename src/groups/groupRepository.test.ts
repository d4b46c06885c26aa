/*
 * Runs the repositories of several test people, each with a phone of their own, against one
 * backend, and checks what each person may see and do. The first test repeats creations whose
 * answer was lost, the second follows an invite link from its creation through approval to its
 * revocation. The last one needs no backend, since it calls the mapping of settings directly.
 */
import { expect, test } from 'vitest';
import { losesAnswers, online } from '../../test/network';
import { person } from '../../test/person';
import { mapSettings } from './groupRepository';
import { DEFAULT_GROUP_SETTINGS } from './groupSettings';
import { MAX_PICTURE_LENGTH } from './picture';

test('a group or community is created only once if the first response was lost and the app retries', async () => {
  const { phone } = await person('asha');
  const { communityRepository, conversationRepository } = phone.app;
  async function triesTwice(create: () => Promise<string>) {
    phone.network = losesAnswers;
    // The caller sees a failure, so an app would try again with the same arguments. The lists
    // below prove that this leaves no second row.
    await expect(create()).rejects.toThrow();
    phone.network = online;
    return create();
  }
  const hikers = await triesTwice(() =>
    conversationRepository.createGroupConversation('Hikers', []),
  );
  const valley = await triesTwice(() => communityRepository.create('Valley', null));
  const rowers = await triesTwice(() => communityRepository.createGroup(valley, 'Rowers'));

  // toMatchObject compares the length of arrays, so a second Valley would fail here. The count of
  // 1 covers Rowers but not the announcements group.
  expect(await communityRepository.mine()).toMatchObject([{ id: valley, groupCount: 1 }]);
  const listed = phone.app.supabase.from('conversations').select('id').order('group_name');
  const announcements = { id: expect.any(String) };
  // Sorted by name: the two groups created above, then the announcements group that came with the
  // community. The test never receives the id of that one, so any text is accepted.
  expect((await listed).data).toEqual([{ id: hikers }, { id: rowers }, announcements]);
});

test('only members can read a group, and a new person joins by invite link once an admin approves', async () => {
  const [asha, bela, chandra] = [
    await person('asha'),
    await person('bela'),
    await person('chandra'),
  ];
  const groups = asha.phone.app.groupRepository;
  const id = await asha.startsGroup('Hikers', bela);
  const avatarData = 'data:image/jpeg;base64,/9j/4AAQSkZJRg==';
  await groups.updateInfo(id, { description: 'Rocks', avatarData });
  const settings = { ...DEFAULT_GROUP_SETTINGS, description: 'Rocks', avatarData };
  const details = { id, name: 'Hikers', settings, community: null };
  expect(await groups.getDetails(id)).toMatchObject(details);
  expect(await groups.getSettings(id)).toEqual(settings);

  const options = { expiresInSeconds: 3600, maxUses: 1, requiresApproval: true };
  const invite = await groups.createInvite(id, options);
  // 3600 seconds are 3,600,000 ms. The limit is 100 seconds lower, which leaves room for the time
  // the test takes.
  expect(Date.parse(invite.expiresAt ?? '')).toBeGreaterThan(Date.now() + 3_500_000);
  const guest = chandra.phone.app.groupRepository;
  // The group exists, but a person who isn't a member gets null instead of an error. After the
  // approval, the same call returns the members.
  expect(await guest.getDetails(id)).toBeNull();
  expect(await guest.getSettings(id)).toBeNull();
  expect(await guest.previewInvite(invite.token)).toEqual({
    status: 'valid',
    conversationId: id,
    groupName: 'Hikers',
    description: 'Rocks',
    avatarData,
    memberCount: 2,
    requiresApproval: true,
    isMember: false,
    hasPendingRequest: false,
  });
  const { status, requestId } = await guest.joinViaInvite(invite.token);
  expect(status).toBe('requested');

  const user = { id: chandra.id, username: chandra.username, displayName: 'chandra' };
  const [request] = await groups.listPendingRequests(id);
  expect(request).toMatchObject({ id: requestId, userId: chandra.id, via: 'invite', user });
  // The approval itself makes the guest a member; the guest doesn't have to open the link again.
  await groups.decideRequest(requestId ?? '', true);
  expect(await groups.listPendingRequests(id)).toEqual([]);
  const members = (await guest.getDetails(id))?.members ?? [];
  expect(members).toHaveLength(3);
  expect(members).toContainEqual(expect.objectContaining({ ...user, role: 'member' }));

  await groups.revokeInvite(invite.id);
  const revokedAt = expect.any(String);
  // The approved join counts as one use, and a revoked link stays in the list, now with a time in
  // revokedAt.
  expect(await groups.listInvites(id)).toEqual([{ ...invite, uses: 1, revokedAt }]);
  expect(await guest.previewInvite('x'.repeat(22))).toMatchObject({ status: 'invalid' });
  expect(await guest.joinViaInvite('x'.repeat(22))).toMatchObject({ status: 'invalid' });
  // By now the guest is a member, so this refusal is about the role and not about access to the
  // group.
  await expect(guest.createInvite(id, options)).rejects.toThrow('Only admins');
});

test('only a small JPEG is accepted as the photo of a group', () => {
  const pictureFrom = (avatar_data: string) =>
    mapSettings({
      description: null,
      avatar_data,
      only_admins_send: null,
      only_admins_edit_info: null,
      join_approval_required: null,
      deleted_at: null,
    }).avatarData;
  // Padded to exactly the allowed length. The first rejected picture below is one character
  // longer.
  const photo = 'data:image/jpeg;base64,/9j/'.padEnd(MAX_PICTURE_LENGTH, 'A');
  expect(pictureFrom(photo)).toBe(photo);
  // Rejected in turn for its length, for being a web address, and for data that doesn't begin with
  // /9j/ although it is labelled as a JPEG.
  for (const other of [
    `${photo}A`,
    'https://example.org/who-looks.jpg',
    'data:image/jpeg;base64,PHN2Zz4=',
  ])
    expect(pictureFrom(other)).toBeNull();
  expect(mapSettings(null)).toEqual(DEFAULT_GROUP_SETTINGS);
});
