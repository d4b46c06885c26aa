/*
 * Feeds damaged and random input to the two places that open sealed data, and demands that each
 * input is refused with one of two known error classes. The input comes from the seeded `random`,
 * and a failure prints the seed together with the input. In the envelope test the receiving device
 * gets a store that can be read but not written, so an attempt to save state also shows up as a
 * failure. Afterwards the untouched messages must still be readable.
 */
import { expect, test } from 'vitest';
import { openRow, sealRow } from '@/core/storage/sealedSessionStore';
import { getSodium } from '@/platform/crypto/sodium';
import { random, SEED } from '../../../test/random';
import { DecryptionError, NotAddressedToDeviceError } from './decryptionErrors';
import { testDevice } from './testDevice.fixture';

/** Set `SOAK=1` for a long run. */
const ROUNDS = process.env.SOAK ? 100_000 : 1_000;

const sodium = await getSodium();
const randomBytes = (length: number) => Uint8Array.from({ length }, () => random(256));

/** Returns a copy with one changed byte, without its end, or with more bytes. */
function damaged(original: Uint8Array): Uint8Array {
  // `at` is below the length, so the cut copy is at least one byte shorter than the original.
  const at = random(original.length);
  // XOR with 1 to 255 can't give the old byte back, so this copy differs from the original.
  const changed = original.with(at, (original[at] ?? 0) ^ (1 + random(255)));
  const longer = Buffer.concat([original, randomBytes(1 + random(9))]);
  return [changed, changed, original.subarray(0, at), longer][random(4)] ?? changed;
}

async function expectRefusal(input: string, work: () => unknown) {
  // Starting from a resolved promise turns an immediate throw in `work` into a rejection, so both
  // kinds of failure arrive here. If `work` succeeds, its result becomes the outcome, which is no
  // known error and fails the check below.
  const outcome = await Promise.resolve()
    .then(work)
    .catch((error) => error);
  const isKnown =
    outcome instanceof DecryptionError || outcome instanceof NotAddressedToDeviceError;
  if (!isKnown) throw new Error(`SEED=${SEED} was not refused: ${input}`, { cause: outcome });
}

test('damaged and random envelopes are refused and change nothing', {
  timeout: 600_000,
}, async () => {
  const [asha, bela] = [await testDevice('asha'), await testDevice('bela')];
  // Not read until the end, so the loop damages a message whose session `bela` doesn't have yet.
  const opening = await (await testDevice('chitra')).sends('opens a session', bela);
  await bela.reads(await asha.sends('first', bela));
  await asha.reads(await bela.sends('answer', asha));
  const onSession = await asha.sends('on the session', bela);
  // Reads go through to the real store, but a write rejects with a plain `Error`. `expectRefusal`
  // doesn't accept that class.
  bela.restart({
    get: (ns, key) => bela.store.get(ns, key),
    getAll: (ns, keys) => bela.store.getAll(ns, keys),
    keys: (ns) => bela.store.keys(ns),
    write: () => Promise.reject(new Error('the stored state would have changed')),
  });

  for (let round = 0; round < ROUNDS; round++) {
    const { context, envelope } = random(2) ? opening : onSession;
    const { k, ...body } = JSON.parse(envelope);
    const slot = Buffer.from(k[bela.deviceId], 'base64url');
    const noise = Uint8Array.of(1 + random(3), ...randomBytes(random(200)));
    const withSlot = (bytes: Uint8Array) =>
      JSON.stringify({ ...body, k: { [bela.deviceId]: sodium.to_base64(bytes) } });
    const at = random(envelope.length);
    const texts = [
      withSlot(damaged(slot)),
      withSlot(noise),
      envelope.slice(0, at),
      `${envelope.slice(0, at)}${String.fromCharCode(33 + random(90))}${envelope.slice(at + 1)}`,
    ];
    const text = texts[random(texts.length)] ?? '';
    // The replacement character can happen to be the one that was there. Such a text is the
    // genuine envelope and would rightly be read.
    if (text === envelope) continue;
    await expectRefusal(text, () => bela.reads({ context, envelope: text }, { retry: true }));
  }

  // Back to a store that can be written, since reading the two originals has to save new state.
  bela.restart();
  expect(await bela.reads(onSession)).toBe('on the session');
  expect(await bela.reads(opening)).toBe('opens a session');
});

test('damaged and random rows of the session store are refused', async () => {
  const storeKey = sodium.randombytes_buf(32);
  const row = sodium.from_base64(sealRow(sodium, storeKey, 'session', 'phone', { active: null }));
  for (let round = 0; round < ROUNDS; round++) {
    // Three of four rounds damage the genuine row, and the others use 0 to 99 random bytes.
    const text = sodium.to_base64(random(4) ? damaged(row) : randomBytes(random(100)));
    await expectRefusal(text, () => openRow(sodium, storeKey, 'session', 'phone', text));
  }
});
