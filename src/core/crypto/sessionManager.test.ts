/*
 * Runs whole session managers against each other through test devices: what `sends` returns on one
 * device is given to `reads` on another. The tests check the stored rows, the recorded events and
 * the errors as well as the text. The clock `time` is shared by the devices and is only moved
 * forward, to let cached plaintexts and the pause between session resets run out.
 */
import { expect, test, vi } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import {
  DuplicateMessageError,
  NoReachableDevicesError,
  NotAddressedToDeviceError,
  OwnMessageUnavailableError,
  SessionNotFoundError,
} from './decryptionErrors';
import { generateX25519KeyPair } from './identityKeys';
import { PLAINTEXT_CACHE_TTL_MS, SESSION_RESET_INTERVAL_MS } from './sessionManager';
import { testDevice, time } from './testDevice.fixture';

const sodium = await getSodium();
/**
 * Has an identity key but no prekey bundle on the server, so no session can be started with it.
 */
const unpublished = { deviceId: 'new phone', identity: generateX25519KeyPair(sodium) };

test('a message reaches every device, and each can answer', async () => {
  const [asha, bela, chitra] = [
    await testDevice('a'),
    await testDevice('b'),
    await testDevice('c'),
  ];
  // The sender itself and the second mention of bela are dropped, so five arguments lead to two
  // slots.
  const sent = await asha.sends('hello', bela, chitra, asha, bela);
  expect(Object.keys(JSON.parse(sent.envelope).k)).toEqual([bela.deviceId, chitra.deviceId]);
  expect([await bela.reads(sent), await chitra.reads(sent)]).toEqual(['hello', 'hello']);
  expect(await asha.reads(await bela.sends('answer', asha))).toBe('answer');
  expect(await bela.reads(await asha.sends('again', bela))).toBe('again');
});

test('a one-time prekey is deleted when the message that used it is decrypted', async () => {
  const [asha, bela] = [await testDevice('a'), await testDevice('b')];
  expect(await bela.store.keys('opk')).toEqual(['1', '2', '3']);
  await bela.reads(await asha.sends('hello', bela));
  expect(await bela.store.keys('opk')).toEqual(['2', '3']);
  expect(bela.events).toEqual([['prekeys consumed']]);
});

test('a message that arrives several times is decrypted only once', async () => {
  const [asha, bela] = [await testDevice('a'), await testDevice('b')];
  const sent = await asha.sends('hello', bela);
  // Both calls ask for the lock of asha's device. The second gets it after the first has stored
  // the plaintext, and answers from the cache.
  expect(await Promise.all([bela.reads(sent), bela.reads(sent)])).toEqual(['hello', 'hello']);

  // The plaintext is there until one millisecond before its time is up and gone exactly at it.
  // Then bela tries to decrypt again and finds the message key used, while asha has no slot for
  // herself and can't decrypt at all.
  time.now += PLAINTEXT_CACHE_TTL_MS - 1;
  expect([await bela.reads(sent), await asha.reads(sent)]).toEqual(['hello', 'hello']);
  time.now += 1;
  await expect(bela.reads(sent)).rejects.toThrow(new DuplicateMessageError());
  await expect(asha.reads(sent)).rejects.toThrow(new OwnMessageUnavailableError());
});

test('encryption returns no envelope if the session could not be stored', async () => {
  const [asha, bela] = [await testDevice('a'), await testDevice('b')];
  vi.spyOn(asha.store, 'write').mockRejectedValue(new Error('disk is full'));
  await expect(asha.sends('hello', bela)).rejects.toThrow('disk is full');
});

test('messages skip devices that cannot be trusted or reached', async () => {
  const [asha, bela, chitra] = [
    await testDevice('a'),
    await testDevice('b'),
    await testDevice('c'),
  ];
  // Bela is listed with an identity key other than the one asha's directory holds, and for chitra
  // another signing key is pinned. Both must be skipped without stopping the message to the last
  // device.
  const changedKey = { ...bela, identity: unpublished.identity };
  asha.pins.set(chitra.deviceId, 'another signing key');

  const sent = await asha.sends('hello', unpublished, changedKey, chitra, await testDevice('d'));
  expect(Object.keys(JSON.parse(sent.envelope).k)).toHaveLength(1);
  expect(asha.events).toEqual([
    ['log', 'no prekey bundle for device; skipped', 'new phone'],
    ['log', 'recipient identity key differs from pinned key; skipped', bela.deviceId],
    [
      'log',
      'rejected prekey bundle',
      {
        deviceId: chitra.deviceId,
        reason: 'Invalid prekey bundle: signing key does not match pinned key',
      },
    ],
  ]);
  await expect(asha.sends('hello', unpublished)).rejects.toThrow(new NoReachableDevicesError());
  await expect(chitra.reads(sent)).rejects.toThrow(new NotAddressedToDeviceError());
  // A message to no device but the sender's own is no error. Its envelope has no slots, and asha
  // reads the text from her cache.
  expect(await asha.reads(await asha.sends('note to myself', asha))).toBe('note to myself');
});

test('after a session was lost, a new one is requested at most every ten minutes', async () => {
  const [asha, bela] = [await testDevice('a'), await testDevice('b')];
  await bela.reads(await asha.sends('hello', bela));
  await asha.reads(await bela.sends('answer', asha));
  await bela.store.wipe();

  // Asha has had an answer and sends without a prekey header, so bela has nothing from which to
  // rebuild the wiped session.
  const lost = await asha.sends('lost', bela);
  const asked = async (options?: { retry: boolean }) => {
    await expect(bela.reads(lost, options)).rejects.toThrow(new SessionNotFoundError());
    return bela.events.filter(([event]) => event === 'broken').length;
  };
  expect([await asked(), await asked()]).toEqual([1, 1]);
  time.now += SESSION_RESET_INTERVAL_MS;
  // The interval has passed, but a retry doesn't ask for a new session, so the count stays at 1.
  // The normal attempt after it raises it to 2.
  expect([await asked({ retry: true }), await asked()]).toEqual([1, 2]);

  expect(await asha.reads(await bela.sends('a new beginning', asha))).toBe('a new beginning');
  expect(await bela.reads(await asha.sends('heard', bela))).toBe('heard');
});

test('an app that was killed at any step continues from what it has stored', async () => {
  // Each round lets one more store call through than the round before, with new devices. The loop
  // ends with the first round in which all the work finishes before its calls run out.
  for (let steps = 0, died = true; died; steps++) {
    const [asha, bela] = [await testDevice('a'), await testDevice('b')];
    const [first, second] = [await asha.sends('first', bela), await asha.sends('second', bela)];

    let left = steps;
    // With `steps` = 2, two store calls run. The third never settles and resolves `death` instead,
    // which ends the race below while `work` hangs.
    const death = Promise.withResolvers<boolean>();
    // A killed app gets neither a result nor an error.
    const step = <T>(work: () => Promise<T>) =>
      left-- > 0 ? work() : new Promise<T>(() => death.resolve(true));
    bela.restart({
      get: (ns, key) => step(() => bela.store.get(ns, key)),
      getAll: (ns, keys) => step(() => bela.store.getAll(ns, keys)),
      keys: (ns) => step(() => bela.store.keys(ns)),
      write: (entries) => step(() => bela.store.write(entries)),
    });
    const work = async () => {
      await bela.reads(first);
      await bela.sends('perhaps', asha);
      await bela.reads(second);
      return false;
    };
    died = await Promise.race([work(), death.promise]);

    bela.restart();
    // Whether a message was stored before the end or not, it must be readable now: from the cache
    // in one case, by decrypting it in the other. Reading the second message first also needs the
    // key of the skipped one.
    expect([await bela.reads(second), await bela.reads(first)]).toEqual(['second', 'first']);
    expect(await asha.reads(await bela.sends('answer', asha))).toBe('answer');
    expect(await bela.reads(await asha.sends('third', bela))).toBe('third');
  }
});
