/*
 * Plays people with too few rights against one space: outsiders, former members, a member in
 * timeout and one without roles. scene builds the space and puts marked words into whatever is
 * hidden, and the tests then search all answers and events for these words. Some tests call tables
 * and procedures directly, others check topics, events, uploads and forged requests. Helpers that
 * run as the database owner read the true state, to which the view of an intruder is compared.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { rightsOn, type Sender, senders, untilWaiting } from './sender.fixture.ts';
import { addFile, makeSpace, say, USUAL, upload } from './space.fixture.ts';

// These tests call every table and procedure of spaces without the app. Data that plain members may
// not read contains the word "secret".

const backend = await ownBackend();
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

/**
 * The names come from the catalogue, so a new table or procedure whose name starts with "space" is
 * tested without being listed here.
 */
const tables = await sql<{ name: string }>(
  `select tablename as name from pg_tables where schemaname = 'public' and tablename like 'space%'`,
);
/**
 * proargnames also names output columns, after the inputs. Cutting it at pronargs leaves the
 * parameters that a caller can pass, and a function without names gives an empty list instead of
 * null.
 */
const procedures = await sql<{ name: string; parameters: string[] }>(
  `select proname as name, coalesce(proargnames[:pronargs], '{}') as parameters from pg_proc
   where pronamespace = 'public'::regnamespace and proname like 'space%'
     and has_function_privilege('authenticated', oid, 'execute') order by 1`,
);

/**
 * Order matters in here: people join before they are kicked or banned, and roles are given before
 * sessions end. The stranger alone never joins. Each call builds a new space, so a test can't
 * disturb the next one.
 */
async function scene() {
  const [owner, other, plain, timedOut, kicked, banned, stranger, loggedOut] = await senders(
    backend,
    'owner',
    'other',
    'plain',
    'timed',
    'kicked',
    'banned',
    'stranger',
    'out',
  );
  const space = await makeSpace(
    owner,
    'community',
    other,
    plain,
    timedOut,
    kicked,
    banned,
    loggedOut,
  );
  const against = ({ id }: Sender) => ({
    p_space: space.id,
    p_user: id,
    p_reason: 'secret reason',
  });
  // The logged-out person holds the "Staff" role, which may view the hidden channels. If that
  // person is refused later, it is because of the deleted session and not for lack of rights.
  await owner.call('space_set_member_roles', {
    p_space: space.id,
    p_user: loggedOut.id,
    p_roles: [space.staff],
  });
  await sql('delete from auth.sessions where user_id = $1', [loggedOut.id]);
  await owner.call('space_timeout_member', { ...against(timedOut), p_until: 'infinity' });
  await owner.call('space_kick_member', against(kicked));
  await owner.call('space_ban_member', { ...against(banned), p_purge_seconds: 0 });
  const rule = {
    id: randomUUID(),
    spaceId: space.id,
    name: 'secret',
    kind: 'keyword',
    enabled: true,
  };
  await owner.call('space_save_guardian_rule', { p_rule: { ...rule, keywords: ['secret word'] } });
  await owner.call('space_join_voice', { p_channel: space.stage });
  await owner.call('space_start_stage', { p_channel: space.stage, p_topic: 'secret topic' });

  // The marked word is also part of the path, so a leaked URL is noticed like a leaked text.
  const url = await upload(owner, `${space.id}/secret.png`);
  const hidden = await say(owner, space.hidden, 'secret text', { p_attachments: [{ url }] });
  await owner.call('space_share_files', {
    p_message: hidden.id,
    p_files: [{ url, name: 'secret' }],
  });
  // Listed before the folder below is created, so the first entry is the shared file.
  const [shared] = await owner.call('space_list_files', { p_space: space.id });
  // This message and the folder are what members may see. Their words differ from the marked one,
  // so that the test can tell permitted answers from leaks.
  const open = await say(other, space.open, 'Chess at noon');
  const folder = await addFile(other, space.id, { p_name: 'Chess games' });
  const intruders = { plain, timedOut, kicked, banned, stranger, loggedOut };
  return { owner, other, intruders, space, rule, hidden, open, shared, folder };
}

/**
 * Returns each row as text with the name of its table in front. Comparing two such lists reveals a
 * row that was added, changed or removed, whichever procedure did it.
 */
const everything = async () => {
  const rows = tables.map(
    ({ name }) => `select '${name} ' || t::text as row from public.${name} t`,
  );
  return (await sql<{ row: string }>(rows.join(' union all '))).map(({ row }) => row);
};

/** Procedures that the app offers to every member. */
const OFFERED = ['space_leave', 'space_create_invite', 'space_add_file', 'space_set_notification'];
/**
 * Members may call this for a channel that they can see. For the hidden channels it is tested like
 * any other procedure.
 */
const OFFERED_IN_THE_OPEN = ['space_ack_channel'];
const OFFERED_WITHOUT_TIMEOUT = [
  'space_send_message',
  'space_toggle_reaction',
  'space_create_thread',
];

test.for(['stranger', 'kicked', 'banned', 'loggedOut', 'timedOut', 'plain'] as const)(
  'no table or procedure lets somebody read or change more than the app does: %s',
  async (kind) => {
    const { owner, other, intruders, space, rule, hidden, open, shared, folder } = await scene();
    const who = intruders[kind];
    const isMember = kind === 'plain' || kind === 'timedOut';
    // Taken after the scene is complete, so that a difference at the end can only come from the
    // intruder's calls.
    const before = await everything();
    const learned: unknown[] = [];

    for (const { name } of tables) {
      const table = () => who.client.from(name);
      // The table "spaces" has no space_id, as its own id names the space.
      const column = name === 'spaces' ? 'id' : 'space_id';
      learned.push((await table().select()).data);
      const row: object = { [column]: space.id };
      // A request is sent when it is awaited, so the three writes run one after the other. Each
      // must end in an error: a write that row security merely narrows to no rows reports none and
      // would fail here.
      for (const write of [
        table().insert(row),
        table().update(row).eq(column, space.id),
        table().delete().eq(column, space.id),
      ])
        expect((await write).error, name).not.toBeNull();
    }

    // Each round aims at different things: the hidden channel and its owner, the stage and the
    // intruder's own account, then the open channel with another member's message and folder. The
    // last round uses ids that a member may know, so a refusal there can't rest on visibility
    // alone.
    const aims = [
      { channel: space.hidden, message: hidden, file: shared, user: owner },
      { channel: space.stage, message: hidden, file: shared, user: who },
      { channel: space.open, message: open, file: folder, user: other },
    ];
    for (const { channel, message, file, user } of aims) {
      // What the app offers is skipped, because it may rightly change something. The list is empty
      // for people who are not members, so for them every procedure is called.
      const offered = [
        ...(isMember ? OFFERED : []),
        ...(isMember && message === open ? OFFERED_IN_THE_OPEN : []),
        ...(kind === 'plain' && message === open ? OFFERED_WITHOUT_TIMEOUT : []),
      ];
      // Values are looked up by parameter name, which lets one table serve all procedures. They
      // are plausible ids and settings, so that a call gets past simple checks of its input.
      const values: Record<string, unknown> = {
        p_space: space.id,
        p_channel: channel,
        p_channels: [channel],
        p_parent: channel,
        p_message: message.id,
        p_user: user.id,
        p_role: space.staff,
        p_roles: [space.staff],
        p_target: who.id,
        p_ids: [message.id, space.staff],
        p_file: file.id,
        p_folder: message === open ? null : file.id,
        p_device: who.deviceId,
        p_name: 'mine',
        p_nick: 'mine',
        p_content: 'mine',
        p_topic: 'mine',
        p_emoji: '🔥',
        p_patch: { name: 'mine', permissions: '8' },
        p_action: { moveTo: null },
        p_allow: '1024',
        p_deny: '0',
        p_pinned: true,
        p_until: 'infinity',
        p_code: 'guessed1',
        p_query: '',
        p_limit: 50,
        p_max_uses: 0,
        p_max_age: 0,
        p_nonce: randomUUID(),
        p_order: [{ id: channel, parentId: space.category, position: 7 }],
        p_files: [{ url: shared.url, name: 'mine' }],
      };
      // Parameters that have another meaning in these procedures.
      const special: Record<string, object> = {
        space_add_file: { p_parent: null },
        space_move_file: { p_parent: null },
        space_create_channel: { p_type: 'text', p_parent: null },
        space_set_overwrite: { p_type: 1 },
        space_save_guardian_rule: { p_rule: rule },
        space_delete_guardian_rule: { p_rule: rule.id },
      };
      for (const { name, parameters } of procedures) {
        if (offered.includes(name)) continue;
        // A parameter without a value here is sent as null and not left out, so the call still
        // matches the signature of the procedure.
        const given = Object.fromEntries(parameters.map((one) => [one, values[one] ?? null]));
        const { data, error } = await who.client.rpc(name, { ...given, ...special[name] });
        // Errors are kept as well, because a message could give away a name or text. The call
        // itself does not throw, so the loop goes on after a refusal.
        learned.push(data, error);
      }
    }

    expect(await everything()).toEqual(before);
    // Members may see the name of the space, the lobby and the role, so for them only the marked
    // word counts. Everyone else must not learn those names either.
    expect(JSON.stringify(learned)).not.toMatch(isMember ? /secret/ : /secret|Chess|lobby|Staff/);
    expect(JSON.stringify(learned)).not.toContain(space.code);
    // Otherwise the test would pass with parameters that every procedure refuses.
    if (isMember) expect(JSON.stringify(learned)).toContain('Chess at noon');
  },
);

/**
 * Reads the id as the database owner, because the people under test are not told which view a
 * hidden channel belongs to.
 */
const viewOf = async (channel: string) => {
  const [row] = await sql<{ view: string }>(
    'select view_id as view from public.space_channels where id = $1',
    [channel],
  );
  return `spview:${row?.view}`;
};

test('only people whom a topic concerns can join it, and they can send only presence and typing events', async () => {
  const { owner, intruders, space } = await scene();
  const view = await viewOf(space.hidden);
  const rightsOf = async (who: Sender) => {
    const topics = [
      `space:${space.id}`,
      `spch:${space.open}`,
      `spch:${space.hidden}`,
      `spuser:${owner.id}`,
      view,
    ];
    // The results keep the order of the topics, however long each check takes, and the
    // expectations below rely on that order.
    const rights = await Promise.all(topics.map((topic) => rightsOn(backend, who, topic)));
    // An array in a template is joined with commas, so the rights become short strings such as
    // "broadcast,presence / presence". Sorting makes them independent of the order in the
    // database.
    return rights.map(({ receives, sends }) => `${receives.sort()} / ${sends}`);
  };
  const [present, none] = ['broadcast,presence / presence', ' / '];
  const [types, hears] = ['broadcast / broadcast', 'broadcast / '];
  // The owner receives on all five topics, but can send nothing on the personal topic and the view
  // topic.
  expect(await rightsOf(owner)).toEqual([present, types, types, hears, hears]);
  expect(await rightsOf(intruders.plain)).toEqual([present, types, none, none, none]);
  // The timeout takes away only the typing events in the open channel. The person still hears it
  // and stays present in the space.
  expect(await rightsOf(intruders.timedOut)).toEqual([present, hears, none, none, none]);
  for (const kind of ['stranger', 'kicked', 'banned', 'loggedOut'] as const)
    expect(await rightsOf(intruders[kind]), kind).toEqual([none, none, none, none, none]);
});

test('events on the topics of a plain member contain no hidden channels and no texts, also after a kick', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const space = await makeSpace(owner, 'community', member);
  // The member joins all three topics before anything happens, so that no later event is missed.
  const heard = await Promise.all(
    [`space:${space.id}`, `spuser:${member.id}`, `spch:${space.open}`].map((topic) =>
      member.hears(topic),
    ),
  );
  // Mentions the member twice over, by id and through everyone. Neither may reach someone who
  // can't view the channel, which the query for mention counts checks below.
  const hidden = await say(owner, space.hidden, `<@${member.id}> @everyone`);
  await owner.call('space_update_channel', { p_channel: space.hidden, p_patch: { topic: 'new' } });
  const thread = {
    p_parent: space.hidden,
    p_name: 'plans',
    p_from: null,
    p_private: false,
    p_tags: [],
  };
  const { id: threadId } = await owner.call('space_create_thread', thread);
  await owner.call('space_join_voice', { p_channel: space.stage });
  await owner.call('space_start_stage', { p_channel: space.stage, p_topic: 'plans' });
  expect(
    await sql('select from public.space_read_states where user_id = $1 and mention_count > 0', [
      member.id,
    ]),
  ).toEqual([]);
  // Deletions send events too, and these must not name a channel that the member never saw.
  for (const p_channel of [space.hidden, space.stage])
    await owner.call('space_delete_channel', { p_channel });

  await owner.call('space_kick_member', {
    p_space: space.id,
    p_user: member.id,
    p_reason: 'secret',
  });
  // Sent after the kick, while the subscriptions from before are still open.
  const last = await say(owner, space.open, 'secret text');
  // Splitting at the id gives one part more than it occurs, so 3 parts mean two occurrences.
  // Waiting for this last message gives the earlier events time to arrive, without which the next
  // check could pass too soon.
  await expect.poll(() => JSON.stringify(heard).split(last.id)).toHaveLength(3);
  expect(JSON.stringify(heard)).not.toMatch(
    new RegExp(['secret', space.hidden, space.stage, threadId, hidden.id].join('|')),
  );
});

test('after losing a role, a member who stays on its channels’ topic gets only ids, no names or texts', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const space = await makeSpace(owner, 'community', member);
  // Sets the whole list of roles, so calling it without arguments takes the role away again.
  const give = (...p_roles: string[]) =>
    owner.call('space_set_member_roles', { p_space: space.id, p_user: member.id, p_roles });
  await give(space.staff);
  // The topic is joined while the member still has the role. The subscription outlives the loss of
  // it, which is the case under test.
  const heard = await member.hears(await viewOf(space.hidden));
  await give();
  const thread = { p_parent: space.hidden, p_name: 'secret', p_from: null, p_private: false };
  const { id } = await owner.call('space_create_thread', { ...thread, p_tags: [] });
  // The thread and its parent both change, so events about either could carry the text.
  for (const p_channel of [id, space.hidden])
    await owner.call('space_update_channel', { p_channel, p_patch: { topic: 'secret' } });
  await owner.call('space_join_voice', { p_channel: space.stage });
  await owner.call('space_start_stage', { p_channel: space.stage, p_topic: 'secret' });
  const said = await say(owner, id, 'secret');
  // The id of the last message shows that events still arrive. The absence of texts would prove
  // nothing if the member heard nothing.
  await expect.poll(() => JSON.stringify(heard)).toContain(said.id);
  expect(JSON.stringify(heard)).not.toContain('secret');
  // The ids heard on the topic are of no use: asking for these channels gives empty lists instead
  // of their contents.
  expect(await member.call('space_get_channels', { p_channels: [id, space.stage] })).toEqual({
    channels: [],
    stages: [],
  });
});

test('only members can upload to a space, each file once and announced, and nobody can list the bucket', async () => {
  const { intruders, space, owner, other } = await scene();
  const { plain, stranger, kicked, loggedOut } = intruders;
  // The plain member belongs to this private space as well, so the refusal of the readable file
  // name below is not about membership. Just above that list, a path with "e/" and a random id is
  // accepted.
  const closed = await makeSpace(owner, 'private', plain);
  const own = await makeSpace(plain);
  const url = await upload(plain, `${space.id}/page.html`, 'text/html');
  await upload(plain, `${closed.id}/e/${randomUUID()}`);
  // The fourth path belongs to a file that the scene has already uploaded, so it must not be
  // replaced. The fifth names no space at all.
  for (const [who, path] of [
    [stranger, `${space.id}/a.png`],
    [kicked, `${space.id}/a.png`],
    [loggedOut, `${space.id}/a.png`],
    [plain, `${space.id}/secret.png`],
    [plain, 'a.png'],
    [plain, `${closed.id}/${randomUUID()}-holiday.png`],
  ] as const)
    await expect(upload(who, path), path).rejects.toThrow();

  const bucket = plain.client.storage.from('space-media');
  // Storage answers with an empty list and not with an error, both for listing and for removing,
  // though the file exists.
  expect((await bucket.list(space.id)).data).toEqual([]);
  expect((await bucket.remove([`${space.id}/secret.png`])).data).toEqual([]);
  // An uploaded page is served with a header that forbids scripts.
  expect((await fetch(url)).headers.get('content-security-policy')).toContain("script-src 'none'");

  // Members who lose the permission to attach files can't upload what they have announced.
  const late = { p_name: `${space.id}/late.png`, p_size: 5 };
  // Announced while the person is still a member. The ban comes between the announcement and the
  // upload, so the right has to be checked again when the bytes arrive.
  await other.call('space_begin_upload', late);
  const ban = { p_user: other.id, p_reason: null, p_purge_seconds: 0 };
  await owner.call('space_ban_member', { p_space: space.id, ...ban });
  const stored = await other.client.storage.from('space-media').upload(late.p_name, 'bytes');
  expect(stored.data).toBeNull();

  // Files must be announced, and having several spaces doesn't raise the limit.
  const path = `${space.id}/more.png`;
  // Nobody has announced this path, so even a member gets no signed address for it.
  expect((await bucket.createSignedUploadUrl(path)).data).toBeNull();
  const announce = ({ id }: { id: string }) =>
    plain.call('space_begin_upload', { p_name: `${id}/${randomUUID()}`, p_size: 50_000_000 });
  // The announcements alternate: even counts go to the member's own space, 20 in all, and odd ones
  // to the other, 19. One more for the own space is refused, so the limit counts the person and
  // not the space.
  for (let count = 0; count < 39; count++) await announce(count % 2 ? space : own);
  await expect(announce(own)).rejects.toThrow('too fast');

  // Bit 15 is the permission to attach files. Subtracting works because USUAL contains that bit
  // exactly once. The role of all members has the id of the space.
  const p_patch = { permissions: USUAL - 2 ** 15 };
  await owner.call('space_update_role', { p_role: space.id, p_patch });
  await expect(upload(intruders.timedOut, `${space.id}/more.png`)).rejects.toThrow();
});

test('creating a space with forged fields or moving a hidden channel gives nobody more access', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const space = await makeSpace(owner, 'community', member);
  // The last spread can replace the roles or channels of the payload or add fields, and
  // spaceFields does the same for the space. This lets each attempt forge just one part.
  const create = (more: object, spaceFields: object = {}) => {
    const id = randomUUID();
    // The role claims to belong to the other space, and -1 has all bits set. In the snapshot below
    // it belongs to the new space and has 45 bits, 2 ** 45 - 1.
    const everyone = {
      id,
      spaceId: space.id,
      color: 0,
      hoist: false,
      mentionable: false,
      permissions: -1,
    };
    const fields = { id, ownerId: owner.id, name: 'Mine', accent: '#123456', mode: 'community' };
    return member.call('space_create', {
      p_payload: { space: { ...fields, ...spaceFields }, roles: [everyone], channels: [], ...more },
    });
  };
  const own = await create(
    { creatorRoleIds: [space.staff] },
    { memberCount: 99, iconUrl: 'javascript:1' },
  );
  // The forged owner, member count and icon are replaced by real values, while the request as a
  // whole succeeds.
  expect(own).toMatchObject({ ownerId: member.id, memberCount: 1, iconUrl: null });
  expect(await member.call('space_get_snapshot', { p_space: own.id })).toMatchObject({
    members: [{ roleIds: [] }],
    roles: [{ spaceId: own.id, permissions: `${2 ** 45 - 1}` }],
  });
  // An id that is already in use is refused, and so is a system channel from another space.
  await expect(create({}, { id: space.id })).rejects.toThrow();
  await expect(create({}, { systemChannelId: space.hidden })).rejects.toThrow();

  await owner.call('space_update_role', {
    p_role: space.id,
    p_patch: { permissions: USUAL + 2 ** 4 },
  });
  // The category has no overwrites of its own. A hidden channel that is moved into it must keep
  // its own, or it would become visible to all members.
  const p_order = [{ id: space.hidden, parentId: space.category, position: 0 }];
  // This call has to succeed, otherwise the test would end here and the snapshot would not be
  // checked after a real move.
  await member.call('space_reorder_channels', { p_space: space.id, p_order });
  expect(
    JSON.stringify(await member.call('space_get_snapshot', { p_space: space.id })),
  ).not.toContain('secret');

  // Too many messages to be deleted together with their channel.
  await sql(
    `insert into public.space_messages (channel_id, space_id, author_id, kind, content, created_at)
     select $1, $2, $3, 'default', 'secret', now() - n * interval '1 second' from generate_series(1, 1500) n`,
    [space.hidden, space.id, owner.id],
  );
  // Tries to create a new space that contains a channel with the id of the hidden one, and so to
  // inherit the messages that are left.
  const takeOver = () =>
    create({ channels: [{ id: space.hidden, type: 'text', name: 'a', position: 0 }] });
  let atOnce: Promise<unknown> = Promise.resolve();
  // The deletion is not committed until this callback ends, so the attempt meets an id that is
  // neither clearly present nor gone.
  await backend.database.asOwner(async (query) => {
    await query('delete from public.space_channels where id = $1', [space.hidden]);
    // Not awaited, because the attempt waits for the lock that this callback holds, and waiting
    // for it here would never end.
    atOnce = takeOver();
    // Marks the promise as handled, so that an early rejection does not count as an unhandled
    // error. The expectation below still sees it.
    atOnce.catch(() => {});
    // Holds the deletion open until the attempt really waits for a lock. Without this, the
    // callback could end first and the two would not overlap.
    await untilWaiting(backend, 1);
  });
  await expect(atOnce).rejects.toThrow('Something went wrong');
  // The second attempt starts after the deletion is complete, and the id is still refused.
  await expect(takeOver()).rejects.toThrow('Something went wrong');
});
