/*
 * Runs the user channel of a test phone against the backend service, with events sent straight
 * from the database. Joins are counted through `onJoin`, and a test waits for the expected count
 * before it sends, because an event sent earlier would not be repeated.
 */
import { afterAll, expect, test } from 'vitest';
import { Database } from '../../dev-backend/database';
import { askService } from '../../test/askService';
import { offline, online } from '../../test/network';
import { person } from '../../test/person';

const database = new Database((await askService('backend')).databaseUrl);
afterAll(() => database.close());

/**
 * The topic is the one that `UserChannel.start` opens for the same id. Without that match, no
 * handler would hear the event.
 */
const tell = (userId: string, event: string, number: number) =>
  database.asOwner((query) =>
    query('select realtime.send($1, $2, $3)', [{ number }, event, `user:${userId}`]),
  );

test('handlers also receive events after the channel was restarted or reconnected', async () => {
  const asha = await person('asha');
  const { userChannel } = asha.phone.app;
  const heard: unknown[] = [];
  let joins = 0;
  userChannel.onJoin(() => joins++);
  userChannel.on('inbox.message', ({ number }) => heard.push(number));
  const stopOther = userChannel.on('inbox.message', () => heard.push('other'));

  userChannel.start(asha.id);
  await expect.poll(() => joins).toBe(1);
  // The channel doesn't listen for this name, so the 0 must not appear in `heard`.
  await tell(asha.id, 'unknown', 0);
  await tell(asha.id, 'inbox.message', 1);
  await expect.poll(() => heard).toEqual([1, 'other']);
  // From here on, a second 'other' in `heard` would mean that the removed handler still runs.
  stopOther();

  userChannel.stop();
  userChannel.start(asha.id);
  await expect.poll(() => joins).toBe(2);
  await tell(asha.id, 'inbox.message', 2);
  await expect.poll(() => heard).toEqual([1, 'other', 2]);

  asha.phone.setNetwork(offline);
  asha.phone.setNetwork(online);
  await expect.poll(() => joins).toBe(3);
  await tell(asha.id, 'inbox.message', 3);
  await expect.poll(() => heard).toEqual([1, 'other', 2, 3]);
});

test('only the topic of the last user is open', async () => {
  const asha = await person('asha');
  const { supabase, userChannel } = asha.phone.app;
  let joins = 0;
  userChannel.onJoin(() => joins++);
  userChannel.start(crypto.randomUUID());
  userChannel.start(asha.id);
  // A repeated start with the same id returns early, so the count stays at 1.
  userChannel.start(asha.id);
  await expect.poll(() => joins).toBe(1);
  expect(supabase.getChannels().map(({ topic }) => topic)).toEqual([`realtime:user:${asha.id}`]);
});
