/*
 * Runs the update store from check to install against a stubbed `fetch`, mocked device functions
 * and a fake clock. A test calls `appWhoseHostOffers` with the manifest to serve, then calls the
 * store's actions and compares its state. The store keeps its running check, retry timer and
 * failure count in module variables, so modules are reset before a test and imported again inside
 * it. Static imports of the store would carry those over from one test to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const HOUR_MS = 3600_000;
/**
 * The size equals the length of 'apk', so a mock that writes 'apk' completes the package, while
 * 'ap' leaves it at two of three bytes.
 */
const android = { url: 'https://host/downloads/Halu.apk', size: 3 };

/**
 * Hoisted because `vi.mock` factories run before ordinary constants of this module are set. Both
 * mocked modules share these functions, so a test can change their behaviour after the store has
 * loaded.
 */
const device = vi.hoisted(() => ({ download: vi.fn(), fetchNewer: vi.fn(), reload: vi.fn() }));
vi.mock('@/core/webUrl', () => ({ WEB_URL: 'https://host' }));
vi.mock('@/platform/system/packages', () => ({
  packages: { abis: [], freeBytes: () => 6, isOwn: async () => true, ...device },
}));
vi.mock('@/platform/system/codeUpdates', () => ({ codeUpdates: device }));

beforeEach(() => {
  vi.resetModules();
  vi.resetAllMocks();
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// The delays add up to the expected times: 0, 15, 15 + 60 = 75, 75 + 300 = 375, 375 + 1200 = 1575,
// and then 1200 again, 2775, because the last delay repeats.
test('a failed download is retried after growing delays, without a limit', async () => {
  const { checkNow, state } = await appWhoseHostOffers({ version: '2', android });
  // Imported after the module reset, so that it is the same class the store tests with
  // `instanceof`. Another copy would lose the status in the message.
  const { HttpError } = await import('@/platform/network/httpError');
  const start = Date.now();
  const triedAtSeconds: number[] = [];
  device.download.mockImplementation(async () => {
    triedAtSeconds.push((Date.now() - start) / 1000);
    throw new HttpError(404);
  });

  await checkNow(true);
  // Four tries have failed by 400 s, which is not yet more than the four delays, so the phase is
  // still 'downloading'. The fifth failure, at 1575 s, turns it into 'error'.
  await vi.advanceTimersByTimeAsync(400_000);
  expect(state()).toMatchObject({ phase: 'downloading', error: 'Download failed (404)' });
  await vi.advanceTimersByTimeAsync(2400_000);
  expect(triedAtSeconds).toEqual([0, 15, 75, 375, 1575, 2775]);
  expect(state().phase).toBe('error');

  device.download.mockImplementation((_, file) => file.write('apk'));
  await vi.advanceTimersByTimeAsync(1200_000);
  expect(state()).toMatchObject({ phase: 'ready', error: null });
});

test('when a download fills the device, the part is deleted, and only the next check retries', async () => {
  const { checkNow, state } = await appWhoseHostOffers({ version: '2.1', android });
  const { documentFolder } = await import('@/platform/storage/files');
  device.download.mockImplementation(async (_, file) => {
    await file.write('ap');
    throw new Error('write failed: ENOSPC (No space left on device)');
  });

  await checkNow(true);
  const error = 'This device is full. Free up some space and try again.';
  await expect.poll(state).toMatchObject({ phase: 'available', progress: 0, error });
  expect(documentFolder.folder('updates').list().files).toEqual([]);
  // This shows that no retry timer was set, and makes the last check old enough for the unforced
  // one below.
  await vi.advanceTimersByTimeAsync(3 * HOUR_MS);
  expect(device.download).toHaveBeenCalledTimes(1);
  await checkNow();
  await expect.poll(() => device.download).toHaveBeenCalledTimes(2);
});

test('a check whose response is lost fails after half a minute, and the next one works', async () => {
  const { checkNow, state } = await appWhoseHostOffers({ version: '1', android });
  vi.mocked(fetch).mockImplementationOnce(
    (_, init) =>
      new Promise((_, reject) => {
        init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
      }),
  );
  // Not awaited, because the check can't settle until the clock has moved on.
  void checkNow(true);
  await vi.advanceTimersByTimeAsync(30_000);
  const error = 'No connection. Check your internet and try again.';
  expect(state()).toMatchObject({ phase: 'idle', error });
  await checkNow(true);
  expect(state()).toMatchObject({ phase: 'idle', error: null });
});

test('an update stays ready after a failed check, and only a newer version is offered again', async () => {
  const manifest = { version: '3', android };
  const { checkNow, closePrompt, state } = await appWhoseHostOffers(manifest);
  device.download.mockImplementation((_, file) => file.write('apk'));
  const isReady = (promptClosed: boolean, error: string | null = null) =>
    expect.poll(state).toMatchObject({ phase: 'ready', promptClosed, error });
  await checkNow();
  await isReady(false);
  closePrompt();

  vi.mocked(fetch).mockResolvedValueOnce(new Response('', { status: 503 }));
  await checkNow(true);
  await isReady(true, 'Update check failed (503)');
  await checkNow(true);
  await isReady(true);

  // The stub serializes this object at each request, so the next check sees version 4. Two hours
  // later the unforced check is skipped; after three it runs and opens the prompt again.
  manifest.version = '4';
  await vi.advanceTimersByTimeAsync(2 * HOUR_MS);
  await checkNow();
  await isReady(true);
  await vi.advanceTimersByTimeAsync(HOUR_MS);
  await checkNow();
  await isReady(false);
  const { documentFolder } = await import('@/platform/storage/files');
  expect(documentFolder.folder('updates').list().files).toMatchObject([{ name: 'Halu-4.apk' }]);
});

test.for([
  ['the same version', { version: '1.0.0-beta', android }],
  ['no package for all processors', { version: '2', apks: { x86: android } }],
] as const)('with %s on the host, newer code is loaded over the air', async ([, manifest]) => {
  const { checkNow, installUpdate, state } = await appWhoseHostOffers(manifest);
  await checkNow(true);
  expect(state()).toMatchObject({ phase: 'idle', error: null });

  device.fetchNewer.mockResolvedValue(true);
  device.reload.mockRejectedValue(new Error());
  await checkNow(true);
  await installUpdate();
  expect(state()).toMatchObject({ phase: 'web', error: 'Could not restart' });
});

/**
 * Builds a new response per call, since a body can be read only once.
 */
async function appWhoseHostOffers(manifest: object) {
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json(manifest)),
  );
  const store = await import('./updateStore');
  return { ...store, state: store.useUpdateStore.getState };
}
