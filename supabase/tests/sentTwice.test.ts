/*
 * Sends requests of one person twice, one after the other or at the same moment, and compares the
 * answers. A request is a procedure name with its parameters, prepared once and then reused
 * unchanged, so both calls carry the same ids. Later tests also let a stranger send the same
 * request, or repeat it after the thing has ended, and both must be refused. The tests share one
 * backend and three people, so handles and ids must not collide between cases.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { runJob, type Sender, senders } from './sender.fixture.ts';
import { addFile, makeSpace, say } from './space.fixture.ts';

const backend = await ownBackend();
const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');

type Request = [procedure: string, parameters: object];

const channel = (handle: string): Request => [
  'create_channel',
  { p_name: 'Tides', p_handle: handle, p_description: ' daily ', p_visibility: 'public' },
];
/**
 * The time in the handle keeps channels of different cases apart, because a handle can be taken
 * only once.
 */
const makeChannel = (): Promise<string> => asha.call(...channel(`tides_${Date.now()}`));
const valley = { p_name: 'Valley', p_description: null };
const makeCommunity = (): Promise<string> => asha.call('create_community', valley);
/**
 * The space and its only role get the same id, which marks the role that applies to every member.
 * The id is drawn when the request is built, not when it is sent, so a repetition names the same
 * space.
 */
const space = (): Request => {
  const id = randomUUID();
  const role = { id, position: 0, permissions: 0, color: 0, hoist: false, mentionable: false };
  const look = { id, name: 'Chess club', accent: '#123456', mode: 'community' };
  return ['space_create', { p_payload: { space: look, roles: [role], channels: [] } }];
};

/** If a response is lost, browsers and phones repeat the request by themselves. */
test.each<[what: string, prepare: () => Promise<Request> | Request]>([
  ['a space', space],
  ['a channel', () => channel('tides')],
  [
    'the upload of a picture for a channel',
    async () => {
      const p_channel_id = await makeChannel();
      // The path starts with the id of the channel that the picture belongs to.
      return ['announce_channel_image', { p_channel_id, p_path: `${p_channel_id}/a.png` }];
    },
  ],
  [
    'the upload of a file for a space',
    async () => {
      const { id } = await makeSpace(asha);
      return ['space_begin_upload', { p_name: `${id}/a.png`, p_size: 5 }];
    },
  ],
  [
    'a group in a community',
    async () => [
      'link_group_to_community',
      { p_community_id: await makeCommunity(), p_conversation_id: await asha.startsGroup() },
    ],
  ],
  [
    'stepping down',
    async () => {
      // The test sends its request as asha, so here bela owns the channel and asha is the admin
      // who resigns. On the second call asha is no longer an admin and must still get the first
      // answer.
      const p_channel_id = await bela.call(...channel(`ebb_${Date.now()}`));
      const admin = { p_channel_id, p_user_id: asha.id };
      await asha.call('follow_channel', { p_channel_id });
      await bela.call('add_channel_admin', admin);
      return ['remove_channel_admin', admin];
    },
  ],
  [
    'another owner',
    async () => [
      'transfer_group_ownership',
      { p_conversation_id: await asha.startsGroup(bela), p_new_owner_id: bela.id },
    ],
  ],
  ['the end of a space', async () => ['space_delete', { p_space: (await makeSpace(asha)).id }]],
  [
    'the end of a room',
    async () => ['space_delete_channel', { p_channel: (await makeSpace(asha)).open }],
  ],
  [
    'the end of a role',
    async () => ['space_delete_role', { p_role: (await makeSpace(asha)).staff }],
  ],
  [
    'the end of a message',
    async () => {
      const { id } = await say(asha, (await makeSpace(asha)).open, 'hello');
      return ['space_delete_message', { p_message: id }];
    },
  ],
  [
    'the end of a file',
    async () => {
      const { id } = await addFile(asha, (await makeSpace(asha)).id);
      return ['space_remove_file', { p_file: id }];
    },
  ],
  ...['kick', 'ban'].map((verb): [string, () => Promise<Request>] => [
    `a ${verb}`,
    async () => {
      const { id } = await makeSpace(asha, 'community', bela);
      // For a kick this is false, and spreading false adds nothing. Only the ban gets the extra
      // parameter.
      const purge = verb === 'ban' && { p_purge_seconds: 0 };
      return [`space_${verb}_member`, { p_space: id, p_user: bela.id, p_reason: null, ...purge }];
    },
  ]),
  ['the end of a channel', async () => ['delete_channel', { p_channel_id: await makeChannel() }]],
  [
    'the end of an update',
    async () => {
      const post = { p_id: randomUUID(), p_channel_id: await makeChannel(), p_body: 'Low tide' };
      await asha.call('publish_channel_post', post);
      return ['delete_channel_post', { p_post_id: post.p_id }];
    },
  ],
  [
    'the end of a group',
    async () => ['delete_group', { p_conversation_id: await asha.startsGroup(bela) }],
  ],
  [
    'the end of a community',
    async () => ['delete_community', { p_community_id: await makeCommunity() }],
  ],
])('%s: a repeated request gets the same response as the first one', async (_, prepare) => {
  // Preparing once is essential: a second call of prepare would draw new ids and make a different
  // request.
  const request = await prepare();
  const answer = await asha.call(...request);
  // The first call has already changed the state, for example deleted the channel, so an error
  // such as "not found" would fail here.
  expect(await asha.call(...request)).toEqual(answer);
});

const group = { p_name: 'Hikers', p_member_ids: [] };
const role = async () => ({ p_space: (await makeSpace(asha)).id, p_patch: {} });
const room = async () => ({
  ...{ p_space: (await makeSpace(asha)).id, p_type: 'text', p_name: 'new', p_parent: null },
  ...{ p_topic: null, p_private: false, p_allow_roles: [], p_user_limit: 0 },
});
/**
 * Each preparation makes a new community, so the group is the only thing whose id is tested for
 * reuse.
 */
const innerGroup = async () => ({
  ...{ p_community_id: await makeCommunity(), p_name: 'Hikers', p_description: null },
});

test.each<[procedure: string, prepare: () => object, end: string, id: string]>([
  ['create_group_conversation', () => group, 'leave_group', 'p_conversation_id'],
  ['create_community', () => valley, 'delete_community', 'p_community_id'],
  ['create_community_group', innerGroup, 'leave_group', 'p_conversation_id'],
  ['space_create_channel', room, 'space_delete_channel', 'p_channel'],
  ['space_create_role', role, 'space_delete_role', 'p_role'],
])('%s: two requests with one id create one thing, and its id is never reused', async (...row) => {
  const [procedure, prepare, end, id] = row;
  const p_id = randomUUID();
  // The id is fixed before the first call, so all calls of make, including the stranger's, compete
  // for the same one.
  const parameters = { ...(await prepare()), p_id };
  const make = (who = asha) => who.call(procedure, parameters);
  // Neither call waits for the other, so the procedure has to cope with a twin that has not
  // finished yet.
  const [one, other] = await Promise.all([make(), make()]);
  expect(other).toEqual(one);
  // Some procedures return the id itself and others an object that contains it. A string has no id
  // property, so the fallback then takes the whole answer.
  expect(one.id ?? one).toBe(p_id);
  await expect(make(stranger)).rejects.toThrow(/not a member|You need/);

  // The parameter that names the thing differs between the procedures, so its name comes from the
  // row.
  await asha.call(end, { [id]: p_id });
  // Running the job now, without waiting for its schedule, shows that the id stays used even after
  // the cleanup.
  await runJob(backend, 'ended conversations');
  await expect(make()).rejects.toThrow('Something went wrong');
});

const folder = async (): Promise<Request> => {
  // The stranger is a member of this space, so the refusal below can't be explained by missing
  // membership.
  const { id } = await makeSpace(asha, 'community', stranger);
  const entry = { p_space: id, p_parent: null, p_name: 'Tides', p_mime: null, p_sealed: null };
  return ['space_add_file', { ...entry, p_url: null, p_size: null, p_id: randomUUID() }];
};

test('two equal requests at once create one thing, and nobody else can take it over', async () => {
  for (const request of [space(), channel('ebb'), await folder()]) {
    // The callback ignores the numbers 1 and 2. They only make it run twice, with the same
    // request.
    const [one, other] = await Promise.all([1, 2].map(() => asha.call(...request)));
    expect(other).toEqual(one);
    const takes = (who: Sender) => who.call(...request);
    await expect(takes(stranger)).rejects.toThrow(/Something went wrong|This handle is taken/);
  }
  // The handle is the same as above but the name differs, so this is no repetition, even though
  // the owner of the channel sends it.
  const [procedure, parameters] = channel('ebb');
  const another = asha.call(procedure, { ...parameters, p_name: 'Ebb' });
  await expect(another).rejects.toThrow('This handle is taken.');
});

test('a channel update with a photo is posted once, and a repeated request is reported as a duplicate', async () => {
  const p_channel_id = await makeChannel();
  const p_media_path = `${p_channel_id}/a.png`;
  // The upload is announced first, then the bytes are stored under the same path, and only then
  // does the post refer to it.
  await asha.call('announce_channel_image', { p_channel_id, p_path: p_media_path });
  const bucket = asha.client.storage.from('halu-channel-media');
  await bucket.upload(p_media_path, 'bytes', { contentType: 'image/png' });
  const post = { p_id: randomUUID(), p_channel_id, p_body: null, p_media_path };
  const publish = () => asha.call('publish_channel_post', { ...post, p_media_mime: 'image/png' });
  await publish();
  // Unlike the requests above, a repeated post does not get the first answer but 23505, the
  // PostgreSQL code for a unique violation. A client can tell by it that the first request had
  // arrived.
  await expect(publish()).rejects.toMatchObject({ code: '23505' });
});
