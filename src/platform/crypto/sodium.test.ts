/*
 * Checks libsodium's answers, that both ways of hashing a passphrase agree, and how loads are
 * shared and retried.
 */
import { checkSodium } from 'halu-sodium/src/checkSodium';
import { expect, test } from 'vitest';
import { loadOnce } from '@/platform/loadOnce';
import { getSodium } from './sodium';

test('libsodium returns the known results', async () => {
  expect(checkSodium(await getSodium())).toEqual([]);
});

test('hashing a passphrase in the background returns the same key as the direct call', async () => {
  const sodium = await getSodium();
  // The `ä` is not ASCII, so both ways must also encode the text alike.
  const args = [32, 'pässword', new Uint8Array(16), 1, 65536, 2] as const;
  expect(await sodium.crypto_pwhash_async(...args)).toEqual(sodium.crypto_pwhash(...args));
});

test('callers share one load, and a failed load is retried by the next call', async () => {
  let loads = 0;
  const load = loadOnce(async () => {
    if (++loads === 1) throw new Error('offline');
    return loads;
  });
  // Both calls wait for load 1, so both fail with it.
  expect(await Promise.allSettled([load(), load()])).toMatchObject([
    { status: 'rejected' },
    { status: 'rejected' },
  ]);
  // Both get 2, because they share the second load. Separate loads would also return a 3.
  expect(await Promise.all([load(), load()])).toEqual([2, 2]);
});
