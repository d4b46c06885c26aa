/*
 * Tests who can start a chat, write to it and read it, acting through the database as signed-in
 * people. The tests share a backend but each gets its own people from `senders`. Results are read
 * with the client of the person concerned, so the checks cover what the database shows to them and
 * not just what it stores.
 */
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { senders } from './sender.fixture.ts';

const backend = await ownBackend();

test('two people have only one direct chat, even if both open it several times at once', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  // Asha makes the calls with odd `n` and bela those with even `n`, five each, and all ten are
  // started before any is awaited. One distinct id among the answers means that no call created a
  // second chat.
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

test('blocked people cannot contact the person, and get the same errors as for a missing account', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const block = () => bela.client.from('blocks').insert({ blocked_user_id: asha.id });
  await block().throwOnError();
  // 23505 is the PostgreSQL code for a unique violation: a person can be blocked only once. The
  // next check makes sure that asha can't see that she is blocked.
  expect((await block()).error?.code).toBe('23505');
  expect((await asha.client.from('blocks').select()).data).toEqual([]);

  // A random id stands for an account that doesn't exist. The messages must match those for bela,
  // or asha could find out about the block by comparing them.
  const missing = { id: crypto.randomUUID() };
  const refusal = 'You cannot start a chat with this person.';
  await expect(asha.startsChat(bela)).rejects.toThrow(refusal);
  await expect(asha.startsChat(missing)).rejects.toThrow(refusal);
  await expect(asha.startsGroup(bela)).rejects.toThrow('Some of these people cannot be added');
  await expect(asha.startsGroup(missing)).rejects.toThrow('Some of these people cannot be added');
  await expect(asha.writes(chat)).rejects.toThrow('You cannot send messages to this person.');
  // The block works in one direction in this chat: bela can still write to it. Adding to groups is
  // refused in both directions, as the loop checks.
  await bela.writes(chat);
  for (const [admin, other] of [
    [asha, bela],
    [bela, asha],
  ] as const) {
    const adding = { p_conversation_id: await admin.startsGroup(), p_member_ids: [other.id] };
    await expect(admin.call('add_group_members', adding)).rejects.toThrow('cannot be added');
    await expect(admin.startsGroup(other)).rejects.toThrow('cannot be added');
  }

  await bela.client.from('blocks').delete().eq('blocked_user_id', asha.id).throwOnError();
  await asha.writes(chat);
});

test('members can read only what was written while they were members, also after leaving and rejoining', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup();
  const add = () =>
    asha.call('add_group_members', { p_conversation_id: group, p_member_ids: [bela.id] });
  const write = (ciphertext: string) => asha.writes(group, { ciphertext });
  await write('before');
  await add();
  await write('there');
  await bela.call('leave_group', { p_conversation_id: group });
  await write('away');
  expect(await bela.reads(group)).toEqual([]);
  await add();
  await write('back');
  // Both stays are readable after rejoining, while "before" and "away", written outside them, stay
  // hidden.
  expect(await bela.reads(group)).toEqual(['there', 'back']);
});
