/*
 * Checks how encrypted attachments are downloaded, decrypted, kept and shared, on a simulated
 * device whose network each test supplies. All photos have the same sealed bytes and differ only
 * in name and URL.
 */
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { Device } from '../../../../test/device.ts';
import type { Network } from '../../../../test/network.ts';
import { sealFileBytes } from '../../backend/hosted/keys/sealedFormats';

const { data, enc } = sealFileBytes(await getSodium(), new TextEncoder().encode('photo'));
const sealed = Uint8Array.from(data);
const photo = (name: string) => ({
  name,
  enc,
  url: `https://halu.test/storage/v1/object/public/space-media/${name}`,
});

/**
 * Logs in first, because downloads run for the active account.
 */
function deviceWith(network: Network) {
  const device = new Device();
  device.app.useAuthStore.getState().loginAsDemo();
  device.setNetwork(network);
  return { device, ...device.app.attachmentFiles };
}

test('encrypted files are loaded only from our own bucket', async () => {
  const { decryptedUri } = deviceWith(async () => new Response(sealed));
  // The network would answer with a valid file, so only the check of the address can cause the
  // error.
  const foreign = { ...photo('a'), url: 'https://files.invalid/a' };
  await expect(decryptedUri(foreign)).rejects.toThrow('could not be decrypted');
});

test('two encrypted files load at a time, and the latest request is next', async () => {
  const answers: (() => void)[] = [];
  const { decryptedUri } = deviceWith(
    () => new Promise((resolve) => answers.push(() => resolve(new Response(sealed)))),
  );
  const loaded: string[] = [];
  const load = (name: string) => decryptedUri(photo(name)).then(() => loaded.push(name));
  // The second request for c shares the first one's download and moves it to the front of the
  // queue, before d.
  const all = Promise.all(['a', 'b', 'c', 'd', 'c'].map(load));
  // The network has received 2, 3, 4 and 4 requests in the four rounds. After a is answered, c
  // starts, and after b, d starts. Both requests for c finish together, which gives "abccd".
  for (let count = 1; count <= 4; count++) {
    await expect.poll(() => answers).toHaveLength(Math.min(count + 1, 4));
    answers[count - 1]?.();
  }
  await all;
  expect(loaded.join('')).toBe('abccd');
});

test('the download of an encrypted file stops when it is larger than the bucket allows', async () => {
  let pulled = 0;
  const endless = new ReadableStream({
    pull(stream) {
      // Each chunk has 1 MiB. The limit is 16 bytes more than 50 MiB, so the 51st chunk exceeds
      // it. The stream never ends by itself.
      stream.enqueue(new Uint8Array(2 ** 20));
      pulled++;
    },
  });
  const { decryptedUri } = deviceWith(async () => new Response(endless));
  await expect(decryptedUri(photo('a'))).rejects.toThrow('Download failed (413)');
  expect(pulled).toBeLessThan(60);
});

test('an encrypted file whose download timed out can be loaded again', async () => {
  let requests = 0;
  // Only the first request stays without an answer.
  const { device, decryptedUri } = deviceWith(async () =>
    requests++ ? new Response(sealed) : new Promise(() => {}),
  );
  const first = decryptedUri(photo('a'));
  await expect.poll(() => requests).toBe(1);
  device.waits(20_000);
  await expect(first).rejects.toThrow('Download failed. Please try again.');
  // This works only because the failed download was removed from the map. Otherwise the same error
  // would come back.
  await decryptedUri(photo('a'));
});

test('opening a file twice at once shares it with another app only once', async () => {
  const { device, openAttachment } = deviceWith(async () => new Response(sealed));
  let shared = 0;
  // Counts the writes of the shared file and still stores each value as usual.
  device.values.set = function (key, value) {
    if (key === 'shared file') shared++;
    return Map.prototype.set.call(this, key, value);
  };
  await Promise.all([1, 2].map(() => openAttachment(photo('a'))));
  expect(shared).toBe(1);
  // The first opening has finished, so this one is a new request to share and not a repeated tap.
  await openAttachment(photo('a'));
  expect(shared).toBe(2);
});
