/*
 * Runs PreKeyUpkeep against a test backend, an account database and a clock that each test moves
 * by hand. newDevice signs a device in and gives it a store, a server and a refresh; a second
 * person, bela, claims its keys and checks them with verifyBundle. The tests follow keys from the
 * store to the server and back to a claimer. They pin the limits for topping up, replacing and
 * deleting keys, and what a refresh repairs after failed uploads or replaced keys. State passes
 * between refreshes through the store, so the order of clock steps and refreshes within a test
 * matters.
 */
import { expect, test } from 'vitest';
import { noticeServerTime } from '@/core/serverClock';
import { openAccountDatabase } from '@/core/storage/accountDatabase';
import { SqliteRatchetStore } from '@/core/storage/sealedSessionStore';
import { getSodium } from '@/platform/crypto/sodium';
import { ownBackend } from '../../../test/backend';
import { generateSigningKeyPair, generateX25519KeyPair, signIdentityKey } from './identityKeys';
import { createPreKeyServer } from './preKeyServer';
import { generateSignedPreKey, verifyBundle } from './preKeys';
import { PreKeyUpkeep, SIGNED_PREKEY_RETAIN_MS, SIGNED_PREKEY_ROTATE_MS } from './preKeyUpkeep';

// A refresh returns before its cleanup while the server's time is unknown, so the tests about
// deleted prekeys need this.
noticeServerTime(Date.now());
const backend = await ownBackend();
const sodium = await getSodium();
/**
 * Signs in again on each call, so that a test can go on claiming when one person's daily limit is
 * used up.
 */
const newServer = async () => createPreKeyServer(await backend.signedIn('bela'));
const bela = await newServer();

async function newDevice() {
  const asha = await backend.signedIn('asha');
  const identity = generateX25519KeyPair(sodium);
  const { data } = await asha
    .from('devices')
    .insert({ identity_public_key: identity.pub })
    .select('id')
    .single()
    .throwOnError();
  const database = await openAccountDatabase(data.id);
  const store = new SqliteRatchetStore(sodium, async () => database, sodium.randombytes_buf(32));
  const local = { deviceId: data.id, identity, signing: generateSigningKeyPair(sodium) };
  const server = createPreKeyServer(asha);
  const device = {
    now: Date.now(),
    local,
    store,
    server,
    // A new PreKeyUpkeep each time behaves like a restarted app: it knows only what the store
    // holds. The clock is read from the device at call time, so changing `now` affects the next
    // refresh.
    refresh: () =>
      new PreKeyUpkeep({ sodium, local, store, server, now: () => device.now }).refreshPreKeys(),
    /**
     * Claims this device's keys for another person. Throws if that person's app would refuse them.
     */
    async claim(by = bela) {
      const [bundle] = await by.claimBundles([data.id]);
      if (!bundle) throw new Error('Nothing is published.');
      // With no pinned signing key, any key with a valid binding passes that check, and the signed
      // prekey's signature must then match it.
      verifyBundle(sodium, bundle, { identityKey: identity.pub, signingKey: null });
      return bundle;
    },
  };
  return device;
}

test('one-time prekeys are topped up when fewer than 25 are left', async () => {
  const device = await newDevice();
  const first = await device.refresh();
  expect(first).toEqual({ oneTime: 100, signedPreKeyId: expect.any(Number) });

  // One person can claim at most ten prekeys in a day.
  for (let claims = 0, by = bela; claims < 75; claims++) {
    if (claims % 10 === 0) by = await newServer();
    await device.claim(by);
  }
  // 100 - 75 leaves 25, which is not below the low-water mark, so nothing is uploaded.
  expect(await device.refresh()).toEqual({ ...first, oneTime: 25 });
  const { oneTimePreKeyId } = await device.claim();
  // The claim left 24, so 76 new prekeys fill the stock up to 100 again.
  expect(await device.refresh()).toEqual({ ...first, oneTime: 100 });
  // The secret half is kept for the person who has claimed the prekey.
  expect(await device.store.get('opk', String(oneTimePreKeyId))).not.toBeNull();
});

test('a signed prekey is replaced after a week and kept a month for late messages', async () => {
  const device = await newDevice();
  const { signedPreKeyId: first } = await device.refresh();
  const isHeld = async () => (await device.store.get('spk', String(first))) !== null;

  // At exactly seven days the age is not yet greater than the limit. One millisecond more replaces
  // the prekey.
  device.now += SIGNED_PREKEY_ROTATE_MS;
  expect((await device.refresh()).signedPreKeyId).toBe(first);
  device.now += 1;
  const { signedPreKeyId: second } = await device.refresh();
  expect(second).not.toBe(first);
  expect((await device.claim()).signedPreKeyId).toBe(second);

  device.now += SIGNED_PREKEY_RETAIN_MS;
  // This refresh also replaces the second prekey, which is 30 days old by now. The first was
  // retired exactly 30 days ago, so it stays for one more millisecond.
  await device.refresh();
  expect(await isHeld()).toBe(true);
  device.now += 1;
  await device.refresh();
  expect(await isHeld()).toBe(false);
});

test('after all keys were renewed, older signed prekeys are deleted a month later', async () => {
  const device = await newDevice();
  await device.refresh();
  // Without its state, the next refresh starts with new random ids and no current prekey, while
  // the old signed prekey stays in the store.
  await device.store.write([{ ns: 'meta', key: 'prekeys', value: null }]);
  const signedPreKeys = async () => (await device.store.keys('spk')).length;
  await device.refresh();
  // Like a phone that was off for months. Messages that need the old prekey are still waiting for
  // it.
  device.now += SIGNED_PREKEY_RETAIN_MS;
  await device.refresh();
  // The unlisted prekey counts as retired since the refresh that found it, exactly 30 days ago.
  // With it are the one made then, which has just been replaced, and its successor.
  expect(await signedPreKeys()).toBe(3);
  device.now += 1;
  await device.refresh();
  expect(await signedPreKeys()).toBe(2);
});

test('prekeys that could not be uploaded are uploaded at the next refresh', async () => {
  const device = await newDevice();
  const { uploadPreKeys } = device.server;
  device.server.uploadPreKeys = async () => Promise.reject(new Error('fetch failed'));
  await expect(device.refresh()).rejects.toThrow('fetch failed');
  // Keys are stored before the upload, so the failed refresh has left its signed prekey here.
  const [made] = await device.store.keys('spk');

  device.server.uploadPreKeys = uploadPreKeys;
  // The signed prekey is found through the stored state and uploaded under the same id. The
  // one-time prekeys are made anew, because the list of unpublished ones was lost with the earlier
  // instance.
  expect(await device.refresh()).toEqual({ oneTime: 100, signedPreKeyId: Number(made) });
  await device.claim();
});

test('after many failed uploads, the device can still use all claimable prekeys', async () => {
  const device = await newDevice();
  const { local, store, server } = device;
  const { uploadPreKeys } = server;
  // One instance serves the whole test, because it remembers the unpublished prekeys only in
  // memory.
  const upkeep = new PreKeyUpkeep({ sodium, local, store, server });
  await upkeep.refreshPreKeys();
  // Leaves ten unclaimed prekeys, so that each following refresh wants to add 90.
  await backend.database.asOwner((query) =>
    query(
      `update public.one_time_prekeys set claimed_at = now() where device_id = $1 and id not in (
         select id from public.one_time_prekeys where device_id = $1 order by id desc limit 10
       )`,
      [local.deviceId],
    ),
  );
  server.uploadPreKeys = async () => Promise.reject(new Error('fetch failed'));
  // If each try made new keys, 100 + 7 * 90 = 730 would be stored by the time an upload succeeds.
  // The cleanup keeps the 500 highest ids and would delete the ten that are still claimable.
  // Repeating the same 90 keeps the total at 190.
  for (let tries = 0; tries < 6; tries++)
    await expect(upkeep.refreshPreKeys()).rejects.toThrow('fetch failed');
  server.uploadPreKeys = uploadPreKeys;
  expect((await upkeep.refreshPreKeys()).oneTime).toBe(100);
  const { oneTimePreKeyId } = await device.claim();
  expect(await store.get('opk', String(oneTimePreKeyId))).not.toBeNull();
});

/**
 * Each replaces a key or signature that the device has published, as somebody with its sign-in can.
 */
const INTRUDERS: Record<
  string,
  (device: Awaited<ReturnType<typeof newDevice>>) => Promise<unknown>
> = {
  'signing key': async ({ local, server }) => {
    // The binding needs only the public identity key, so this one is valid. The bundle fails
    // later, because the device's signed prekey was not signed by the new key.
    const signing = generateSigningKeyPair(sodium);
    const binding = signIdentityKey(sodium, local.identity.pub, signing.priv);
    await server.publishSigningKey(local.deviceId, signing.pub, binding);
  },
  'identity signature': ({ local, server }) =>
    server.publishSigningKey(local.deviceId, local.signing.pub, 'A'.repeat(86)),
  'signed prekey': async ({ local, server, claim }) => {
    // The id stays the same, so a refresh can notice the change only by comparing the public key.
    const { signedPreKeyId: id } = await claim();
    const preKey = generateSignedPreKey(sodium, id, generateSigningKeyPair(sodium).priv, 0);
    await server.uploadPreKeys(local.deviceId, { ...preKey, publicKey: preKey.pub }, []);
  },
  'signature of the signed prekey': async ({ local, server, claim }) => {
    const { signedPreKeyId: id, signedPreKey: publicKey } = await claim();
    // Only the signature differs here. 86 base64url characters are as long as a real 64-byte
    // signature.
    await server.uploadPreKeys(local.deviceId, { id, publicKey, signature: 'A'.repeat(86) }, []);
  },
};

test.each(Object.entries(INTRUDERS))(
  'after an intruder has replaced the %s, the device publishes its own again',
  async (_, replaceKey) => {
    const device = await newDevice();
    await device.refresh();
    const { signedPreKey } = await device.claim();
    await replaceKey(device);
    // Counts a refused bundle as unreachable instead of failing the test. Each successful claim
    // uses up a one-time prekey.
    const isReachable = () =>
      device.claim().then(
        ({ signingKey }) => signingKey === device.local.signing.pub,
        () => false,
      );
    expect(await isReachable()).toBe(false);
    // Publishing the signing key again leads to 100 new prekeys. In the other cases the few claims
    // above leave more than 90, and no top-up is due.
    expect((await device.refresh()).oneTime).toBeGreaterThan(90);
    expect(await isReachable()).toBe(true);
    // The device publishes its stored prekey again instead of making another.
    expect(await device.claim()).toMatchObject({ signedPreKey });
  },
);

test('a new signing key signs a new prekey, because others would refuse the old one', async () => {
  const device = await newDevice();
  await device.refresh();
  // Changes the key pair in place, because the upkeep reads it from this same object.
  Object.assign(device.local.signing, generateSigningKeyPair(sodium));
  await device.refresh();
  expect((await device.claim()).signingKey).toBe(device.local.signing.pub);
});
