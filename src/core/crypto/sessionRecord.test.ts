/*
 * Tests session records without a store or a lock. Each `Device` holds one record, and `writes`
 * and `reads` replace it with the one that `encryptSlot` or `decryptSlot` returns, as the session
 * manager does with its stored rows. Slots pass directly from one device to the other, so a test
 * can reorder, repeat or alter them. `reads` also checks in every test that decryption leaves the
 * given record unchanged.
 */
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import {
  DecryptionError,
  DuplicateMessageError,
  PreKeyNotFoundError,
  SessionMismatchError,
  SessionNotFoundError,
  UntrustedIdentityError,
} from './decryptionErrors';
import { generateSigningKeyPair, generateX25519KeyPair, signIdentityKey } from './identityKeys';
import type { KeySlot } from './keySlot';
import { generateOneTimePreKeys, generateSignedPreKey, type PreKeyBundle } from './preKeys';
import {
  archiveActive,
  decryptSlot,
  emptyRecord,
  encryptSlot,
  initiateSession,
  installSession,
  type SessionRecord,
} from './sessionRecord';

const sodium = await getSodium();
/**
 * Both sides must pass the same binding, or no slot could be opened.
 */
const binding = new Uint8Array(32).fill(7);

/** A device with its published keys, and its sessions with the only other device. */
class Device {
  readonly local: { deviceId: string; identity: ReturnType<typeof generateX25519KeyPair> };
  record: SessionRecord | null = null;
  /**
   * Must stay above `#signedPreKey`: fields are initialized in order, and that key is signed with
   * this one.
   */
  #signing = generateSigningKeyPair(sodium);
  #signedPreKey = generateSignedPreKey(sodium, 5, this.#signing.priv);
  oneTimePreKeys = new Map(generateOneTimePreKeys(sodium, 1, 9).map((key) => [key.id, key]));

  constructor(deviceId: string) {
    this.local = { deviceId, identity: generateX25519KeyPair(sodium) };
  }

  /**
   * With null, the lookup uses the id -1, finds nothing, and the bundle offers no one-time prekey.
   */
  bundle(oneTimePreKeyId: number | null): PreKeyBundle {
    const { identity, deviceId } = this.local;
    return {
      deviceId,
      userId: deviceId,
      identityKey: identity.pub,
      signingKey: this.#signing.pub,
      identitySignature: signIdentityKey(sodium, identity.pub, this.#signing.priv),
      signedPreKeyId: 5,
      signedPreKey: this.#signedPreKey.pub,
      signedPreKeySignature: this.#signedPreKey.signature,
      oneTimePreKeyId,
      oneTimePreKey: this.oneTimePreKeys.get(oneTimePreKeyId ?? -1)?.pub ?? null,
    };
  }

  /**
   * No signing key is pinned, as at a first contact, but the identity key has to match. A session
   * that was active before moves to the earlier ones.
   */
  opensSession(other: Device, oneTimePreKeyId: number | null = null) {
    const pinned = { identityKey: other.local.identity.pub, signingKey: null };
    const session = initiateSession(sodium, this.local, other.bundle(oneTimePreKeyId), pinned, 0);
    this.record = installSession(this.record, session);
  }

  writes(text: string): KeySlot {
    // Pads the text to 32 characters, which are 32 bytes for plain ASCII. `reads` trims the
    // padding off again.
    const payload = Buffer.from(text.padEnd(32));
    const { slot, record } = encryptSlot(sodium, this.record ?? emptyRecord(), payload, binding);
    this.record = record;
    return slot;
  }

  async reads(slot: KeySlot, from: Device, remoteIdentityKey = from.local.identity.pub) {
    // A copy is needed here, because a change inside the record would also show in a second
    // reference to it.
    const before = structuredClone(this.record);
    const opened = decryptSlot(sodium, this.record, slot, binding, {
      local: this.local,
      remoteDeviceId: from.local.deviceId,
      remoteIdentityKey,
      loadSignedPreKey: async (id) => (id === 5 ? this.#signedPreKey : null),
      loadOneTimePreKey: async (id) => this.oneTimePreKeys.get(id) ?? null,
    });
    // Waits for the result but swallows an error, so that the record is compared after a failure
    // too. Awaiting `opened` again below then throws that error to the test.
    await opened.catch(() => {});
    expect(this.record).toEqual(before);

    const { payload, record, consumedOneTimePreKey } = await opened;
    this.record = record;
    if (consumedOneTimePreKey !== undefined) this.oneTimePreKeys.delete(consumedOneTimePreKey);
    return Buffer.from(payload).toString().trim();
  }
}

const twoDevices = () => [new Device('asha-phone'), new Device('bela-tablet')] as const;

test('the prekey header is sent until the other device has answered', async () => {
  const [asha, bela] = twoDevices();
  asha.opensSession(bela, 3);
  const [first, second] = [asha.writes('first'), asha.writes('second')];
  expect(second.p).toEqual(first.p);

  // The second message arrives first, starts the session and uses up prekey 3. The first still
  // names that prekey in its header, but can be read because the session now exists.
  expect(await bela.reads(second, asha)).toBe('second');
  expect(bela.oneTimePreKeys.has(3)).toBe(false);
  expect(await bela.reads(first, asha)).toBe('first');

  expect(await asha.reads(bela.writes('answer'), bela)).toBe('answer');
  expect(asha.writes('third').p).toBeUndefined();
});

test('two devices that start a session at the same time can read each other', async () => {
  const [asha, bela] = twoDevices();
  asha.opensSession(bela);
  bela.opensSession(asha);
  // Both messages are written before either is read, so each device already has a session of its
  // own when the other's header arrives.
  const [toBela, toAsha] = [asha.writes('from asha'), bela.writes('from bela')];
  expect(await bela.reads(toBela, asha)).toBe('from asha');
  expect(await asha.reads(toAsha, bela)).toBe('from bela');
  expect(await bela.reads(asha.writes('again'), asha)).toBe('again');
  expect(await asha.reads(bela.writes('and back'), bela)).toBe('and back');
});

test('a message on an earlier session makes that session active again', async () => {
  const [asha, bela] = twoDevices();
  asha.opensSession(bela);
  await bela.reads(asha.writes('hello'), asha);
  // Written on the first session, but read only after asha has archived that one and started
  // another.
  const answer = bela.writes('answer');
  const firstSession = asha.record?.active?.baseKey;

  asha.record = archiveActive(asha.record);
  expect(() => asha.writes('nobody')).toThrow(new SessionNotFoundError());
  asha.opensSession(bela);
  expect(await asha.reads(answer, bela)).toBe('answer');
  expect(asha.record?.active?.baseKey).toBe(firstSession);
});

test('five earlier sessions are kept, without duplicates', () => {
  const [asha, bela] = twoDevices();
  // Seven sessions make one active and six earlier ones, of which the oldest is dropped.
  for (let i = 0; i < 7; i++) asha.opensSession(bela);
  const { active, previous = [] } = asha.record ?? {};
  expect(previous).toHaveLength(5);
  const [newest] = previous;
  if (!active || !newest) throw new Error('there are sessions');
  // Installing a session that is already among the earlier ones swaps it with the active one, so
  // there are still five and none appears twice.
  const swapped = installSession(asha.record, newest);
  expect(swapped).toEqual({ active: newest, previous: [active, ...previous.slice(1)] });
});

test('all sessions together keep the newest thousand keys for late messages', async () => {
  const [asha, bela] = twoDevices();
  const writesMany = () => {
    asha.opensSession(bela);
    return Array.from({ length: 601 }, (_, n) => asha.writes(`message ${n}`));
  };
  const [first, second] = [writesMany(), writesMany()];
  // Reading only message 600 of each session skips 600 keys, 0 to 599. Together that would be
  // 1200, so the older session has to give up 200 and keeps 400.
  for (const slot of [first[600], second[600]]) if (slot) await bela.reads(slot, asha);
  const { active, previous = [] } = bela.record ?? {};
  const counts = [active, ...previous].map((session) => session?.ratchet.skipped.length);
  expect(counts).toEqual([600, 400]);
  // The latest skipped key of the older session and the very first of the newer one must both have
  // survived.
  for (const slot of [first[599], second[0]])
    if (slot) expect(await bela.reads(slot, asha)).toMatch(/^message/);
});

test('a message that no session can decrypt fails with the error for its reason', async () => {
  const [asha, bela] = twoDevices();
  const stranger = new Device('stranger');
  asha.opensSession(bela, 3);
  // This one slot serves for all attempts up to the successful read. A failed attempt changes
  // neither bela's record nor her prekeys, so she has no session until then.
  const first = asha.writes('first');

  await expect(bela.reads(first, asha, stranger.local.identity.pub)).rejects.toThrow(
    new UntrustedIdentityError(),
  );
  await expect(bela.reads({ ...first, p: undefined }, asha)).rejects.toThrow(
    new SessionNotFoundError(),
  );
  // Bela's only signed prekey has the id 5, and she has no one-time prekey 77, so the loaders
  // return null for these headers.
  const unknownPreKey = { ...first, p: first.p && { ...first.p, s: 6 } };
  await expect(bela.reads(unknownPreKey, asha)).rejects.toThrow(
    new PreKeyNotFoundError('signed prekey 6'),
  );
  const usedPreKey = { ...first, p: first.p && { ...first.p, o: 77 } };
  await expect(bela.reads(usedPreKey, asha)).rejects.toThrow(
    new PreKeyNotFoundError('one-time prekey 77'),
  );
  const weakKey = { ...first, p: first.p && { ...first.p, ek: 'A'.repeat(43) } };
  await expect(bela.reads(weakKey, asha)).rejects.toThrow(
    new DecryptionError('Invalid X3DH header'),
  );

  await bela.reads(first, asha);
  const answer = bela.writes('answer');
  await asha.reads(answer, bela);
  await expect(asha.reads(answer, bela)).rejects.toThrow(new DuplicateMessageError());
  // The same slot with another identity key gives a different error, because without a header it
  // can only be matched to the sessions asha has.
  await expect(asha.reads(answer, bela, stranger.local.identity.pub)).rejects.toThrow(
    new SessionMismatchError(),
  );
  const later = bela.writes('later');
  // `toReversed` returns a copy, so `later` itself stays intact. It can still be read afterwards
  // because the failed attempt didn't use up its key.
  await expect(asha.reads({ ...later, c: later.c.toReversed() }, bela)).rejects.toThrow(
    new DecryptionError('Message failed authentication (tampered or corrupted)'),
  );
  expect(await asha.reads(later, bela)).toBe('later');

  bela.record = null;
  bela.opensSession(asha);
  // Without the header asha can't start bela's new session. She does have sessions with bela, so
  // the error is a mismatch and not a missing session as in the case above.
  const { p: _, ...withoutHeader } = bela.writes('from a session unknown here');
  await expect(asha.reads(withoutHeader, bela)).rejects.toThrow(new SessionMismatchError());
});
