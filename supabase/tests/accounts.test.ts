import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';

const backend = await ownBackend();

test('people change their own profile, and only name and text of it', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  await asha.from('profiles').update({ about: 'Hello' }).eq('id', asha.id).throwOnError();
  await bela.from('profiles').update({ about: 'Ha!' }).eq('id', asha.id).throwOnError();
  const { data } = await bela.rpc('get_profile', { p_user_id: asha.id }).single();
  expect(data).toMatchObject({ about: 'Hello' });

  const renamed = await asha.from('profiles').update({ username: 'queen' }).eq('id', asha.id);
  expect(renamed.error?.code).toBe('42501');
  expect((await backend.signedOut.from('profiles').select()).error?.code).toBe('42501');
});

test('a taken username is refused in words that can be read', async () => {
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

test('privacy settings are read and written by their owner alone', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  await asha.from('user_settings').insert({ user_id: asha.id }).throwOnError();
  const again = await asha.from('user_settings').insert({ user_id: asha.id });
  expect(again.error?.code).toBe('23505');
  expect((await bela.from('user_settings').insert({ user_id: asha.id })).error?.code).toBe('42501');
  expect((await bela.from('user_settings').select()).data).toEqual([]);
});
