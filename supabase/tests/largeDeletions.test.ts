/*
 * Tests the deletion of large amounts of rows, which jobs and a procedure do in limited batches.
 * The tests prepare many rows, end or delete what they belong to where a job needs that, then run
 * the deletion and count what is left. People act through the objects that `senders` returns,
 * while bulk rows and counts go through the database owner. All tests share one backend, so they
 * count rows by the ids of their own conversation, channel or space and not by whole tables.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { runJob, type Sender, senders, untilWaiting } from './sender.fixture.ts';
import { makeSpace, say } from './space.fixture.ts';

const backend = await ownBackend();
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

/** How many rows of a table have this id in the column. */
const count = async (table: string, column: string, id: string) =>
  (await sql(`select from public.${table} where ${column} = $1`, [id])).length;

/**
 * Inserts rows without running the table's triggers, which would handle each row like a sent
 * message or post.
 */
const fill = (table: string, insert: string, values: unknown[]) =>
  backend.database.asOwner(async (query) => {
    // `user` leaves out the internal triggers of foreign keys, so the inserted rows still need an
    // existing parent. The triggers are switched on again before the callback ends.
    await query(`alter table public.${table} disable trigger user`);
    await query(insert, values);
    await query(`alter table public.${table} enable trigger user`);
  });
const write = (who: Sender, conversation: string, messages: number) =>
  fill(
    'messages',
    `insert into public.messages
      (id, conversation_id, sender_device_id, sender_user_id, ciphertext, message_type)
     select gen_random_uuid(), $1, $2, $3, 'sealed', 'text' from generate_series(1, $4)`,
    [conversation, who.deviceId, who.id, messages],
  );

test('an ended conversation is deleted after its messages, of which each run deletes 5,000', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup(bela);
  // One message more than a run deletes, so the first run leaves 1 and only the second can delete
  // the conversation itself.
  await write(asha, group, 5001);
  for (const who of [asha, bela]) await who.call('leave_group', { p_conversation_id: group });
  await runJob(backend, 'ended conversations');
  expect(await count('messages', 'conversation_id', group)).toBe(1);
  await runJob(backend, 'ended conversations');
  expect(await count('conversations', 'id', group)).toBe(0);
});

test('an ended channel keeps its followers until its posts are deleted, but its handle is free at once', async () => {
  const [owner, reader] = await senders(backend, 'owner', 'reader');
  const channel = {
    p_handle: randomUUID().slice(0, 8),
    p_name: 'News',
    p_description: null,
    p_visibility: 'public',
  };
  const id = await owner.call('create_channel', channel);
  await reader.call('follow_channel', { p_channel_id: id });
  await fill(
    'channel_posts',
    "insert into public.channel_posts (channel_id, body) select $1, 'News' from generate_series(1, 51)",
    [id],
  );
  await owner.call('delete_channel', { p_channel_id: id });
  // The job has not run yet, so the same handle can be taken again only if `delete_channel` itself
  // released it.
  expect(await reader.call('create_channel', channel)).not.toBe(id);
  await runJob(backend, 'ended channels');
  // The first run took 50 of the 51 posts. Two followers are left although only `reader` followed,
  // because the owner of a channel has a row too.
  expect([
    await count('channel_posts', 'channel_id', id),
    await count('channel_followers', 'channel_id', id),
  ]).toEqual([1, 2]);
  await runJob(backend, 'ended channels');
  expect(await count('channels', 'id', id)).toBe(0);
});

test('after a space is deleted, one run of a job deletes the messages of all its channels', async () => {
  const [owner] = await senders(backend, 'owner');
  const { id, open } = await makeSpace(owner, 'community');
  await sql(
    `insert into public.space_channels (space_id, type, name)
     select $1, 'text', 'room' from generate_series(1, 12)`,
    [id],
  );
  await say(owner, open, 'Hello');
  await sql(
    `insert into public.space_messages (channel_id, space_id, author_id, kind, created_at)
     select id, space_id, $2, 'default', now() from public.space_channels
     where space_id = $1 and name = 'room'`,
    [id, owner.id],
  );
  await owner.call('space_delete', { p_space: id });
  expect(await count('space_messages', 'space_id', id)).toBeGreaterThan(12);
  await runJob(backend, 'messages of deleted channels');
  expect(await count('space_messages', 'space_id', id)).toBe(0);
});

test('the messages of an account and its bots can be deleted 5,000 at a time, also by two callers', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  await write(asha, await asha.startsChat(bela), 5001);
  const removal = 'select public.remove_messages_of($1) as count';
  // The second call is returned inside an object, because an async callback that returned the bare
  // promise would wait for it. That call waits for this transaction to end, so neither would ever
  // finish.
  const { other } = await backend.database.asOwner(async (query) => {
    expect(await query(removal, [asha.id])).toEqual([{ count: 5000 }]);
    const waiting = sql(removal, [asha.id]);
    await untilWaiting(backend, 1);
    return { other: waiting };
  });
  // One message is left, so the other caller has to continue.
  expect(await other).toEqual([{ count: 5000 }]);
  // The waiting caller answered 5,000 although this last message was still there, so a caller has
  // to repeat until the count is lower.
  expect(await sql(removal, [asha.id])).toEqual([{ count: 1 }]);
  expect(await sql(removal, [asha.id])).toEqual([{ count: 0 }]);
  // PostgreSQL reports a missing privilege as 42501: a signed-in person cannot run the procedure
  // at all.
  expect((await asha.client.rpc('remove_messages_of', { p_user: bela.id })).error?.code).toBe(
    '42501',
  );
});
