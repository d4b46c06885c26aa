/*
 * Checks how live topics behave when the service stops delivering presence. One backend never
 * sends any, the other runs out after a few events. The tests watch which joins ask for presence
 * and whether events and member statuses still come through.
 */
import { expect, test, vi } from 'vitest';
import { ownBackend } from '../../../../test/backend.ts';
import { type Person, person } from '../../../../test/person.ts';
import { spaceWith, started } from './actors.fixture';

// This service sends no presence at all, as if too many people were online.
const backend = await ownBackend({ delivery: { connectMs: 0, presencesPerSecond: 0 } });
vi.stubEnv('EXPO_PUBLIC_SUPABASE_URL', backend.address);
// This service allows ten presence events, and then no more.
const fillingUp = await ownBackend({ delivery: { connectMs: 0, presencesPerSecond: 10 / 60 } });

const TEN_MINUTES_MS = 600_000;

/** For each time that the phone joins a topic, returns whether it asks for presence. */
function joinsOf({ phone }: Person) {
  const joining = vi.spyOn(phone.app.supabase, 'channel');
  return (topic: string) =>
    joining.mock.calls.flatMap(([name, options]) =>
      name === topic ? options?.config.presence?.enabled : [],
    );
}

test('a crowded space gets events without presence, and retries presence after ten minutes', async () => {
  const [ashas, belas] = await Promise.all([person('asha'), person('bela')]);
  const joins = joinsOf(belas);
  const [asha, bela] = await Promise.all([started(ashas), started(belas)]);
  let snapshots = 0;
  // Counts loaded snapshots, to tell whether Bela's phone loads the space again.
  belas.phone.network = async (send) => {
    const answer = await send();
    if (answer.url.endsWith('space_get_snapshot')) snapshots++;
    return answer;
  };
  const { spaceId } = await spaceWith('community', asha, bela);
  const topic = `space:${spaceId}`;
  // The first join asks for presence and gets none, so the second goes without it.
  await expect.poll(() => joins(topic)).toEqual([true, false]);

  // A role that Asha creates must reach Bela, which shows that events still arrive.
  const sees = async (name: string) => {
    await asha.does.createRole(spaceId, { name });
    await bela.sees(spaceId, ({ roles }) => roles.some((role) => role.name === name)).toBe(true);
  };
  await sees('Sailor');
  const loaded = snapshots;
  // During these seven seconds the phone must neither lose events nor load the space again.
  for (const pauseMs of [1000, 2000, 4000]) {
    belas.phone.waits(pauseMs);
    await sees(`After ${pauseMs}`);
  }
  expect(snapshots).toBe(loaded);

  // After the pause presence is tried once more, fails again, and is given up again: two more
  // joins, true and then false.
  belas.phone.waits(TEN_MINUTES_MS);
  await expect.poll(() => joins(topic)).toEqual([true, false, true, false]);
  await sees('Rower');
});

test('a topic that is only for presence also waits ten minutes before it retries', async () => {
  const asha = await person('asha');
  const joins = joinsOf(asha);
  const topic = `presence:${asha.id}`;
  let losses = 0;
  // With no events to listen for, there is no second join without presence. The topic is just lost
  // once.
  new asha.phone.app.LiveTopic(topic, { onLost: () => losses++ }, 'phone');
  await expect.poll(() => losses).toBe(1);
  asha.phone.waits(1000);
  // Even a refreshed session must not bring the retry forward.
  await asha.phone.app.supabase.auth.refreshSession();
  expect(joins(topic)).toEqual([true]);
  asha.phone.waits(TEN_MINUTES_MS);
  await expect.poll(() => joins(topic)).toEqual([true, true]);
});

test('members who were online before a space got crowded are shown as offline while it is crowded', async () => {
  vi.stubEnv('EXPO_PUBLIC_SUPABASE_URL', fillingUp.address);
  const [asha, bela] = [await started(await person('asha')), await started(await person('bela'))];
  await spaceWith('community', asha, bela);
  const status = () => expect.poll(() => asha.store.users[bela.id]?.status);
  await status().toBe('online');
  // Each change of status sends presence, so five of them use up what the service still allows.
  // Bela never leaves, yet the last known 'online' must not stay on show.
  for (let n = 1; n <= 5; n++) asha.store.setMyStatus('online', `Chapter ${n}`);
  await status().toBe('offline');
});
