/*
 * Drops and restores the network of a client with five spaces, and expects one snapshot request
 * for each space.
 */
import { expect, test, vi } from 'vitest';
import { ownBackend } from '../../../../test/backend.ts';
import { offline, online } from '../../../../test/network.ts';
import { person } from '../../../../test/person.ts';
import { started } from './actors.fixture';

/**
 * Topics that start with spuser: become ready after 200 ms and all others at once, so the person's
 * own topic is the last one.
 */
const backend = await ownBackend({
  delivery: { connectMs: 0, readyMs: (topic) => (topic.startsWith('spuser:') ? 200 : 0) },
});
vi.stubEnv('EXPO_PUBLIC_SUPABASE_URL', backend.address);

test("after a reconnect, each space is loaded only once, even if the person's own topic is joined last", async () => {
  const ashas = await person('Asha');
  const asha = await started(ashas);
  for (let n = 1; n <= 5; n++) {
    const club = { name: `Club ${n}`, mode: 'community', templateId: 'blank' } as const;
    const { id } = await asha.does.createSpace(club);
    await asha.sees(id, ({ loaded }) => loaded).toBe(true);
  }
  const { reload } = asha.store;
  const reloads: Promise<void>[] = [];
  // The wrapper runs the real reload and keeps its promise, so that the test counts snapshots only
  // after the reload has ended.
  ashas.phone.app.useSpacesStore.setState({ reload: async () => void reloads.push(reload()) });

  ashas.phone.setNetwork(offline);
  ashas.phone.setNetwork(online);
  let snapshots = 0;
  ashas.phone.network = async (send) => {
    const answer = await send();
    if (answer.url.endsWith('space_get_snapshot')) snapshots++;
    return answer;
  };
  await expect.poll(() => reloads).toHaveLength(1);
  await Promise.all(reloads);
  expect(snapshots).toBe(5);
});
