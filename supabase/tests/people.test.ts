/*
 * Checks who can find, list and observe other people, and who can report them. Most tests perform
 * an action as one person and then look through another person's client, as visibility depends on
 * both sides. Published keys, blocks, settings and shared conversations each change the outcome,
 * so the order of steps within a test matters: later expectations build on the state left by
 * earlier ones. The backend is shared, and profiles from one test still exist in the next.
 */
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { publish, rightsOn, type Sender, senders } from './sender.fixture.ts';

const backend = await ownBackend();

test('people who have published keys are found by the beginning of their username or of a word in their name', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const { data } = await bela.client.from('profiles').select('username').eq('id', bela.id).single();
  const username: string = data?.username;
  await bela.client
    .from('profiles')
    .update({ display_name: 'Bela 100% Rao-Ünal চৌধুরী-রা\u09af\u09bc' })
    .eq('id', bela.id)
    .throwOnError();
  // Looks only for Bela, because a search may also find people from other tests.
  const finds = async (query: string, who = asha) => {
    const found: { id: string }[] = await who.call('search_profiles', { p_query: query });
    return found.some(({ id }) => id === bela.id);
  };

  expect(await finds(username)).toBe(false);
  await publish(bela.client, bela.deviceId, 0);
  // The second spelling has u and a separate diaeresis, and the third has one character where the
  // profile has two. They are equal only after Unicode normalization, so both the names and the
  // query need it.
  const others = ['rao-ü', 'rao-u\u0308', 'চৌধুরী-রা\u09df', '100%'];
  for (const query of [username, ` @${username.slice(0, 9).toUpperCase()}`, ...others])
    expect(await finds(query), query).toBe(true);
  // None of these may match: a single letter, the middle of a word, wildcards of LIKE, words in
  // the wrong order, and a quote that would end an SQL string. The name does contain one percent
  // sign, which "100%" finds literally.
  for (const query of ['b', 'ela', '%%', '__', 'Rao Bela', "' or ''='"])
    expect(await finds(query), query).toBe(false);
  expect(await finds(username, bela)).toBe(false);

  // People can find somebody whom they have blocked, to unblock them. They cannot find somebody who
  // has blocked them, not even through a link.
  for (const [who, whom, isFound] of [
    [asha, bela, true],
    [bela, asha, false],
  ] as const) {
    // The blocks add up. In the first round only Asha's block exists and she still finds Bela; in
    // the second Bela's comes on top and hides her. Asha is the one who searches both times.
    await who.client.from('blocks').insert({ blocked_user_id: whom.id }).throwOnError();
    const linked = await asha.call('resolve_username', { p_username: username });
    expect([await finds(username), linked !== null]).toEqual([isFound, isFound]);
  }
});

test('people can list only the profiles of their conversations, and read others one by one', async () => {
  const [asha, bela, chandra, stranger] = await senders(backend, 'asha', 'bela', 'chandra', 'x');
  const group = await asha.startsGroup(bela, chandra);
  await asha.call('remove_group_member', { p_conversation_id: group, p_user_id: chandra.id });
  const listed = async ({ client }: Sender) =>
    new Set((await client.from('profiles').select('id').throwOnError()).data.map(({ id }) => id));
  // Chandra has been removed, yet those who stay still get her profile, to show her name in the
  // past of the group. She herself keeps only her own.
  expect(await listed(bela)).toEqual(new Set([asha.id, bela.id, chandra.id]));
  expect(await listed(chandra)).toEqual(new Set([chandra.id]));
  expect(await stranger.call('get_profile', { p_user_id: asha.id })).toMatchObject([
    { display_name: 'asha' },
  ]);
});

test('the number of searches is limited, and no search reads every profile', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  await bela.client.from('profiles').update({ display_name: '.. 🙂🙂 आशा' }).eq('id', bela.id);
  await publish(bela.client, bela.deviceId, 0);
  const search = (p_query: string) => asha.call('search_profiles', { p_query });
  // The name begins with these two words, but a query without letters or digits finds nothing. The
  // word after them is found as usual.
  expect([await search('..'), await search('🙂🙂')]).toEqual([[], []]);
  expect(await search('आशा')).toMatchObject([{ id: bela.id }]);
  // Callers who demand exactly one row must not get their charge rolled back, or find out how many
  // rows there are.
  const count = async () =>
    asha.client.rpc('search_profiles', { p_query: 'as' }).single().throwOnError();
  // `Promise.all` fails with the first error. If a search reported the wrong number of rows before
  // the limit was reached, that message would come instead and the test would fail.
  await expect(Promise.all(Array.from({ length: 220 }, count))).rejects.toThrow(
    'You are doing that too fast.',
  );
});

test('a person is found by their username even if it is the name of a thousand others', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  await publish(bela.client, bela.deviceId, 0);
  const [profile] = await backend.database.asOwner((query) =>
    query<{ username: string }>('select username from public.profiles where id = $1', [bela.id]),
  );
  // 1,100 accounts get Bela's username as their display name, so a search that stops after some
  // number of matches by name could miss her.
  await backend.database.asOwner((query) =>
    query(
      `insert into auth.users (raw_user_meta_data)
       select jsonb_build_object('display_name', $1::text) from generate_series(1, 1100)`,
      [profile?.username],
    ),
  );
  // This update moves Bela's row behind those of the others.
  await bela.client.from('profiles').update({ about: 'Hello' }).eq('id', bela.id).throwOnError();
  const found = await asha.call('search_profiles', { p_query: profile?.username });
  // Exactly one result: the others have published no keys, and so do not appear although their
  // names match.
  expect(found).toMatchObject([{ id: bela.id }]);
});

test('"last seen" and "online" depend on the settings of both people, and on blocks', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  // Asha starts this chat, which makes Bela a contact of hers. The stranger shares no chat with
  // her.
  await asha.startsChat(bela);
  await asha.call('touch_last_seen');
  // An upsert changes only the columns it is given, so a setting from an earlier step stays until
  // it is named again.
  const set = async (who: Sender, settings: object) =>
    who.client
      .from('user_settings')
      .upsert({ user_id: who.id, ...settings })
      .throwOnError();
  // Lists who sees what in a fixed order, so that the results can be compared as arrays. On the
  // way it checks that nobody can announce presence on Asha's topic.
  const whoSees = async () => {
    const seers: string[] = [];
    for (const [name, who] of Object.entries({ bela, stranger })) {
      if (await who.call('get_last_seen', { p_user_id: asha.id })) seers.push(`${name}: last seen`);
      const { receives, sends } = await rightsOn(backend, who, `presence:${asha.id}`);
      if (receives.includes('presence')) seers.push(`${name}: online`);
      expect(sends).toEqual([]);
    }
    return seers;
  };

  const all = ['bela: last seen', 'bela: online', 'stranger: last seen'];
  const [seen, online] = all;
  expect(await whoSees()).toEqual(all);
  // "Last seen" and "online" are independent: limiting the first takes it from the stranger, then
  // from Bela too, while Bela still sees Asha online.
  await set(asha, { last_seen: 'contacts' });
  expect(await whoSees()).toEqual([seen, online]);
  await set(asha, { last_seen: 'nobody' });
  expect(await whoSees()).toEqual([online]);
  await set(asha, { last_seen: 'everyone', show_online: false });
  expect(await whoSees()).toEqual([seen, 'stranger: last seen']);

  await set(asha, { show_online: true });
  // Whoever hides their own state does not see that of others. Bela loses both although Asha shows
  // everything again, and the stranger is not affected.
  await set(bela, { last_seen: 'nobody', show_online: false });
  expect(await whoSees()).toEqual(['stranger: last seen']);
  // Undoes Bela's settings first, so that only the blocks can explain the empty result.
  await set(bela, { last_seen: 'everyone', show_online: true });
  for (const { id } of [bela, stranger])
    await asha.client.from('blocks').insert({ blocked_user_id: id }).throwOnError();
  expect(await whoSees()).toEqual([]);

  const own = await rightsOn(backend, asha, `presence:${asha.id}`);
  expect(own).toEqual({ receives: ['broadcast', 'presence'], sends: ['presence'] });
});

test('a stranger becomes a contact when the person answers, not by starting a chat', async () => {
  const [asha, stranger] = await senders(backend, 'asha', 'stranger');
  const chat = await stranger.startsChat(asha);
  const sees = async () => (await rightsOn(backend, stranger, `presence:${asha.id}`)).receives;
  await stranger.writes(chat);
  // A control message is sent by the app and is no answer, so the stranger still sees nothing. The
  // ordinary message after it makes the difference.
  await asha.writes(chat, { message_type: 'control' });
  expect(await sees()).toEqual([]);
  await asha.writes(chat);
  expect(await sees()).toEqual(['broadcast', 'presence']);
});

test('people can write reports, but cannot read any', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  // `fields` comes last in the object and so can replace the valid defaults.
  const report = (fields: object) =>
    asha.client.from('reports').insert({ reported_user_id: bela.id, reason: 'spam', ...fields });
  await report({ conversation_id: await asha.startsChat(bela) }).throwOnError();
  // 23514 is a violated check constraint: the reason must be one of those allowed. 42501 means
  // that permission is denied, here for naming a reporter in the row.
  expect((await report({ reason: 'boring' })).error?.code).toBe('23514');
  expect((await report({ user_id: bela.id })).error?.code).toBe('42501');
  // Expects an error rather than an empty list. Row level security alone would just hide the rows,
  // so the right to select is missing altogether.
  expect((await asha.client.from('reports').select()).error?.code).toBe('42501');
});
