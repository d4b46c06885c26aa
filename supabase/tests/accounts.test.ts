import { randomUUID } from 'node:crypto';
import pg from 'pg';
import { expect, test } from 'vitest';
import { savePassword } from '../../dev-backend/auth/users.ts';
import { cleanName } from '../../src/core/cleanName.ts';
import { ownBackend } from '../../test/backend.ts';
import { senders } from './sender.fixture.ts';
import { makeSpace } from './space.fixture.ts';

const backend = await ownBackend();

test('people can change only their own profile, and only its name and text', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  await asha.from('profiles').update({ about: 'Hello' }).eq('id', asha.id).throwOnError();
  await bela.from('profiles').update({ about: 'Ha!' }).eq('id', asha.id).throwOnError();
  const { data } = await bela.rpc('get_profile', { p_user_id: asha.id }).single();
  expect(data).toMatchObject({ about: 'Hello' });

  const renamed = await asha.from('profiles').update({ username: 'queen' }).eq('id', asha.id);
  expect(renamed.error?.code).toBe('42501');
  expect((await backend.signedOut.from('profiles').select()).error?.code).toBe('42501');
});

test('misleading and invisible names are refused for people, groups, channels and spaces', async () => {
  const [asha] = await senders(backend, 'asha');
  const space = await makeSpace(asha);
  const about = { p_description: null, p_visibility: 'private' };
  const names: Record<string, (name: string) => Promise<unknown>> = {
    person: async (display_name) =>
      asha.client.from('profiles').update({ display_name }).eq('id', asha.id).throwOnError(),
    group: (p_name) => asha.call('create_group_conversation', { p_name, p_member_ids: [] }),
    community: (p_name) => asha.call('create_community', { p_name, p_description: null }),
    channel: (p_name) =>
      asha.call('create_channel', { p_name, p_handle: randomUUID().slice(0, 8), ...about }),
    space: (name) => asha.call('space_update', { p_space: space.id, p_patch: { name } }),
    nickname: (p_nick) =>
      asha.call('space_set_nickname', { p_space: space.id, p_user: asha.id, p_nick }),
  };
  const cases = [
    ['Asha\u202egnp.exe', 'Ashagnp.exe'],
    ['Asha\nHalu: your code', 'Asha Halu: your code'],
    ['\u200fAsha\u2067', 'Asha'],
    ['রা\u09df', 'রা\u09af\u09bc'],
    // Without the removed mark, the letter and its accent become one character.
    ['Cafe\u200e\u0301', 'Caf\u00e9'],
    ['\u200b', ''],
    ['\u3164', ''],
    ['\u2800 \u2800', ''],
    ['\u{e0061}', ''],
  ];
  for (const [trick = '', clean = ''] of cases) {
    expect(cleanName(trick)).toBe(clean);
    for (const [whose, call] of Object.entries(names))
      await expect(call(trick), `${whose} ${JSON.stringify(trick)}`).rejects.toThrow();
  }
  for (const name of ['Ashagnp.exe', 'O’Neil-Ünal 3', 'क्‍ष', 'علی‌رضا', '👩‍👩‍👧', '❤️', '陽']) {
    expect(cleanName(name)).toBe(name);
    for (const call of Object.values(names)) await call(name);
  }
});

test('a new password needs the emailed link, even if all sign-ins end while it is being saved', async () => {
  const asha = await backend.signedIn('asha');
  const changes = backend.database.asOwner(async (query) => {
    await savePassword(query, asha.id, 'new');
    await query('delete from auth.sessions where user_id = $1', [asha.id]);
  });
  await expect(changes).rejects.toThrow('needs the link');
});

test('the sign-in service can encrypt stored passwords without the emailed link', async () => {
  const asha = await backend.signedIn('asha');
  await backend.database.asOwner((query) =>
    query(`update auth.users set encrypted_password = 'encrypted' where id = $1`, [asha.id]),
  );
});

test('signing up with a taken username fails with a readable message', async () => {
  const asha = await backend.signedIn('asha');
  const { data } = await asha.from('profiles').select('username').eq('id', asha.id).single();
  const isFree = (p_username: string) =>
    backend.signedOut.rpc('username_available', { p_username }).then((answer) => answer.data);
  expect([await isFree(data?.username), await isFree('nobody_has_this')]).toEqual([false, true]);

  const [answer] = await backend.database.asOwner((query) =>
    query('select public.before_user_created($1) as hook', [
      { user: { user_metadata: { username: data?.username } } },
    ]),
  );
  expect(answer?.hook).toEqual({
    error: { http_code: 400, message: 'That username is already taken.' },
  });
});

test('people can read and write only their own privacy settings', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  await asha.from('user_settings').insert({ user_id: asha.id }).throwOnError();
  const again = await asha.from('user_settings').insert({ user_id: asha.id });
  expect(again.error?.code).toBe('23505');
  expect((await bela.from('user_settings').insert({ user_id: asha.id })).error?.code).toBe('42501');
  expect((await bela.from('user_settings').select()).data).toEqual([]);
});

test('a sign-in through the browser returns only to Halu, not to another app on the phone', async () => {
  const service = new pg.Client((await ownBackend()).database.url);
  await service.connect();
  // The hosted service has this column. The stand-in lacks it, because it redirects to http
  // addresses.
  await service.query('alter table auth.flow_state add column referrer text');
  await service.query('set role supabase_auth_admin');
  const signIn = (referrer: string | null) =>
    service.query(
      `insert into auth.flow_state (auth_code, authentication_method, code_challenge, referrer)
       values ('code', 'oauth', 'challenge', $1)`,
      [referrer],
    );

  for (const address of ['https://halu.test/auth-callback', 'halu://auth-callback', '', null])
    await signIn(address);
  for (const address of ['http://127.0.0.1:8080/', 'thief://127.0.0.1', 'thief://a\nhalu://'])
    await expect(signIn(address), address).rejects.toThrow('lead back only to Halu');
  await service.end();
});
