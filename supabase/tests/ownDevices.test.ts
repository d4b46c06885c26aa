/*
 * Checks what belongs to one person alone and is shared between their devices: pins, archiving,
 * mutes and sync events. Changes go through the person's client, and the tests then look at the
 * returned value, the stored rows and the events on the person's own topic. Other people are asked
 * as well, to show that they see none of it. The last test limits the database blocks that a check
 * of many chats may touch.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { blocksFor, crowd, senders } from './sender.fixture.ts';

const backend = await ownBackend();

test('a chat is either pinned or archived, and all devices of the person are notified of changes', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const heard = await asha.hears(`user:${asha.id}`);
  const pin = (p_pinned: boolean) =>
    asha.call('pin_conversation', { p_conversation_id: chat, p_pinned });
  const archive = (p_archived: boolean) =>
    asha.call('archive_conversation', { p_conversation_id: chat, p_archived });
  const marks = async () => (await asha.client.from('conversation_prefs').select()).data?.[0];

  const pinned_at = await pin(true);
  // Pinning again keeps the first time, so a repeated call does not change the order of pinned
  // chats by time.
  expect(await pin(true)).toBe(pinned_at);
  const archived_at = await archive(true);
  expect(await marks()).toMatchObject({ pinned_at: null, archived_at });
  // Unpinning a chat that is archived, and so no longer pinned, must leave the archive mark alone.
  // Only pinning takes a chat out of the archive.
  expect(await pin(false)).toBe(null);
  expect(await marks()).toMatchObject({ archived_at });
  await pin(true);
  expect(await marks()).toMatchObject({ archived_at: null });
  // The repeated pin is announced too, with the same time. Only the first three events are
  // compared, as unpinning and pinning again may add others.
  await expect
    .poll(() => heard.slice(0, 3))
    .toMatchObject([
      ['prefs.changed', { conversation_id: chat, pinned_at, archived_at: null }],
      ['prefs.changed', { conversation_id: chat, pinned_at, archived_at: null }],
      ['prefs.changed', { conversation_id: chat, pinned_at: null, archived_at }],
    ]);
  expect((await bela.client.from('conversation_prefs').select()).data).toEqual([]);
});

test('only three chats can be pinned, even if several devices pin at once', async () => {
  const [asha, ...others] = await senders(backend, 'asha', 'b', 'c', 'd', 'e', 'f');
  const chats = await Promise.all(others.map((other) => asha.startsChat(other)));
  // Five pins at once, of which two must fail, so the results are collected with `allSettled`. If
  // each call just counted the pins before adding its own, several could see fewer than three and
  // all succeed.
  const pins = await Promise.allSettled(
    chats.map((chat) => asha.call('pin_conversation', { p_conversation_id: chat, p_pinned: true })),
  );
  const refusals = pins.flatMap((pin) => (pin.status === 'rejected' ? [pin.reason.message] : []));
  expect(refusals).toEqual(Array(2).fill('You can only pin up to 3 chats.'));
});

test('muting a chat affects only the member who does it, and ends at the chosen time', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const mute = (p_until: string | null) =>
    asha.call('mute_conversation', { p_conversation_id: chat, p_until });

  expect(await mute('infinity')).toBe('infinity');
  expect(await asha.call('get_conversation_mutes')).toEqual([
    { conversation_id: chat, muted_until: 'infinity' },
  ]);
  expect(await bela.call('get_conversation_mutes')).toEqual([]);
  // Null ends the mute, and a time in the past counts as no mute at all. Both give null instead of
  // storing a mute that is already over.
  for (const end of [null, '2024-01-01T00:00:00Z']) expect(await mute(end)).toBe(null);
  expect(await asha.call('get_conversation_mutes')).toEqual([]);
});

test('events between the devices of a person reach nobody else, and are kept for 90 days', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const heard = await asha.hears(`user:${asha.id}`);
  // Returns the query without sending it, so that one caller can make it throw and another can
  // look at the error.
  const publish = (sender_device_id: string) =>
    asha.client
      .from('self_sync_events')
      .insert({ id: randomUUID(), sender_device_id, ciphertext: 'sealed' });
  await publish(asha.deviceId).throwOnError();
  // The client is Asha's but the device is Bela's, so an event cannot be written in the name of a
  // device of somebody else.
  expect((await publish(bela.deviceId)).error?.code).toBe('42501');
  await expect.poll(() => heard).toMatchObject([['self.sync', {}]]);
  expect((await asha.client.from('self_sync_events').select()).data).toHaveLength(1);
  expect((await bela.client.from('self_sync_events').select()).data).toEqual([]);

  // Moves the first event to the edge of the period. By the next insert it is slightly older than
  // 90 days, and afterwards only the new event may be listed.
  await backend.database.asOwner((query) =>
    query(`update public.self_sync_events set created_at = now() - interval '90 days' where true`),
  );
  await publish(asha.deviceId).throwOnError();
  expect((await asha.client.from('self_sync_events').select()).data).toHaveLength(1);
});

test('checking 100 chats for changes computes the version of each chat only once', async () => {
  const [asha] = await senders(backend, 'asha');
  for (const other of await crowd(backend, 100)) await asha.startsChat(other);
  // Eight blocks for each chat, or sixteen if its version is computed for the sum and again for the
  // list.
  const asks = 'select public.get_conversation_versions(0)';
  // 100 chats take about 800 blocks if each version is computed once and 1600 if twice. The limit
  // lies between, with some room for blocks that do not depend on the chats.
  expect(await blocksFor(backend, asha, asks)).toBeLessThan(1000);
});
