import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { type Sender, senders } from './sender.fixture.ts';

const backend = await ownBackend();
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

const remove = (admin: Sender, conversation: string, member: Sender) =>
  admin.call('remove_group_member', { p_conversation_id: conversation, p_user_id: member.id });
const setRole = (conversation: string, { id }: Sender, role: string) =>
  sql(
    'update public.conversation_members set role = $3 where conversation_id = $1 and user_id = $2',
    [conversation, id, role],
  );

async function roles(conversation: string) {
  const rows = await sql<{ role: string; user_id: string }>(
    `select user_id, role from public.conversation_members
     where conversation_id = $1 and left_at is null`,
    [conversation],
  );
  return Object.fromEntries(rows.map(({ user_id, role }) => [user_id, role]));
}

test('two people have one direct chat, however often and whoever opens it', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const chats = await Promise.all(
    Array.from({ length: 10 }, (_, n) => (n % 2 ? asha.startsChat(bela) : bela.startsChat(asha))),
  );
  expect(new Set(chats).size).toBe(1);

  const members = '*, conversation_members(*, profiles(id, display_name))';
  const { data } = await bela.client.from('conversations').select(members).throwOnError();
  expect(data).toMatchObject([{ id: chats[0], conversation_type: 'direct', group_name: null }]);
  expect(data[0].conversation_members).toHaveLength(2);
  expect(data[0].conversation_members[0].profiles.display_name).toMatch(/asha|bela/);
  expect((await chandra.client.from('conversations').select()).data).toEqual([]);
  expect((await chandra.client.from('conversation_members').select()).data).toEqual([]);
  await expect(asha.startsChat(asha)).rejects.toThrow('yourself');
});

test('nobody reaches somebody who has blocked them, and nothing tells a block from a lost account', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const block = () => bela.client.from('blocks').insert({ blocked_user_id: asha.id });
  await block().throwOnError();
  expect((await block()).error?.code).toBe('23505');
  expect((await asha.client.from('blocks').select()).data).toEqual([]);

  const missing = { id: crypto.randomUUID() };
  const refusal = 'You cannot start a chat with this person.';
  await expect(asha.startsChat(bela)).rejects.toThrow(refusal);
  await expect(asha.startsChat(missing)).rejects.toThrow(refusal);
  await expect(asha.startsGroup(bela)).rejects.toThrow('Some of these people cannot be added');
  await expect(asha.startsGroup(missing)).rejects.toThrow('Some of these people cannot be added');
  await expect(asha.writes(chat)).rejects.toThrow('You cannot send messages to this person.');
  await bela.writes(chat);

  await bela.client.from('blocks').delete().eq('blocked_user_id', asha.id).throwOnError();
  await asha.writes(chat);
});

test('a group has an owner, a name and up to 256 people', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup(bela, bela, asha);
  expect(await roles(group)).toEqual({ [asha.id]: 'owner', [bela.id]: 'member' });
  const { data } = await bela.client.from('conversations').select('group_name').eq('id', group);
  expect(data).toEqual([{ group_name: 'Hikers' }]);

  const create = (p_name: string | null, p_member_ids: string[]) =>
    asha.call('create_group_conversation', { p_name, p_member_ids });
  for (const name of [null, ' ', 'x'.repeat(65)])
    await expect(create(name, [])).rejects.toThrow('1 to 64 characters');
  const crowd = await sql<{ id: string }>(
    `insert into auth.users (email) select 'crowd' || n from generate_series(1, 256) n returning id`,
  );
  const ids = crowd.map(({ id }) => id);
  await create('x'.repeat(64), ids.slice(1));
  await expect(create('Crowd', ids)).rejects.toThrow('at most 256 people');
});

test('admins remove others, never the owner; nobody leaves a direct chat', async () => {
  const [asha, bela, chandra, dev] = await senders(backend, 'asha', 'bela', 'chandra', 'dev');
  const group = await asha.startsGroup(bela, chandra);
  await expect(remove(bela, group, chandra)).rejects.toThrow('Only admins');
  await expect(remove(dev, group, chandra)).rejects.toThrow('You are not a member');
  await setRole(group, bela, 'admin');
  await expect(remove(bela, group, asha)).rejects.toThrow('The owner cannot be removed');
  await remove(bela, group, chandra);
  await remove(bela, group, chandra);
  expect((await chandra.client.from('conversations').select()).data).toEqual([]);

  const chat = await asha.startsChat(bela);
  await expect(remove(asha, chat, asha)).rejects.toThrow('Only groups can be left.');
});

test('two admins who remove each other at the same moment leave one of them', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  for (let round = 0; round < 5; round++) {
    const group = await asha.startsGroup(bela, chandra);
    await setRole(group, bela, 'admin');
    await setRole(group, chandra, 'admin');
    await Promise.allSettled([remove(bela, group, chandra), remove(chandra, group, bela)]);
    expect(Object.keys(await roles(group))).toHaveLength(2);
  }
});

test('a group without its owner goes to the longest-serving admin, then member, then ends', async () => {
  const [asha, bela, chandra, dev] = await senders(backend, 'asha', 'bela', 'chandra', 'dev');
  const group = await asha.startsGroup(bela);
  await sql('select public.add_members($1, $2)', [group, [chandra.id]]);
  await sql('select public.add_members($1, $2)', [group, [dev.id]]);
  await setRole(group, chandra, 'admin');
  await setRole(group, dev, 'admin');

  await remove(asha, group, asha);
  expect(await roles(group)).toMatchObject({ [chandra.id]: 'owner', [dev.id]: 'admin' });
  await sql('delete from auth.users where id = $1', [chandra.id]);
  expect(await roles(group)).toEqual({ [dev.id]: 'owner', [bela.id]: 'member' });
  await Promise.all([remove(dev, group, dev), remove(bela, group, bela)]);
  expect(await sql('select from public.conversations where id = $1', [group])).toEqual([]);
});

test('members read what was written while they were there, also after leaving and coming back', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup();
  const add = () => sql('select public.add_members($1, $2)', [group, [bela.id]]);
  const write = (ciphertext: string) => asha.writes(group, { ciphertext });
  await write('before');
  await add();
  await write('there');
  await remove(bela, group, bela);
  await write('away');
  expect(await bela.reads(group)).toEqual([]);
  await add();
  await write('back');
  expect(await bela.reads(group)).toEqual(['there', 'back']);
});
