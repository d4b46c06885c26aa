/*
 * Holds each run open with a promise that the test settles itself, so that calls fall during a run
 * and after it.
 */
import { expect, test } from 'vitest';
import { coalesced } from './coalesced';

test('all calls during a run share one further run', async () => {
  const runs: ReturnType<typeof Promise.withResolvers<void>>[] = [];
  const load = coalesced(() => {
    const run = Promise.withResolvers<void>();
    runs.push(run);
    return run.promise;
  });

  const first = load();
  const [second, third] = [load(), load()];
  expect(runs).toHaveLength(1);
  // The shared run starts after a failure, too, because `run` handles both outcomes.
  runs[0]?.reject(new Error('offline'));
  await expect(first).rejects.toThrow('offline');
  await expect.poll(() => runs.length).toBe(2);
  runs[1]?.resolve();
  await Promise.all([second, third]);

  load();
  expect(runs).toHaveLength(3);
});
