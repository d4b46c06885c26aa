/*
 * Times message encryption and decryption against the bare libsodium and encoding calls they need.
 * `bench` first gives one device a settled session with each of the others, then runs the cases
 * without storage, and after them the one with storage. `withoutStorage` reads the sessions but
 * never writes them, so `withStorage` starts from what the setup left. In both, `bareCalls`
 * supplies the baseline, which goes to `compare` ahead of the real code with the same number of
 * repeats.
 */
import { RATCHET_TABLE } from '@/core/storage/sealedSessionStore';
import { getSodium, type Sodium } from '@/platform/crypto/sodium';
import { type BenchRow, compare } from '../../../test/bench';
import { concat, fromUtf8 } from './bytes';
import { parseSlot, serializeSlot } from './keySlot';
import {
  associatedDataV3,
  decryptBody,
  ENVELOPE_V3,
  encryptBody,
  parseAnyEnvelope,
  serializeEnvelope,
  slotBinding,
} from './messageEnvelope';
import { decryptSlot, emptyRecord, encryptSlot, type SessionRecord } from './sessionRecord';
import { type TestDevice, testDevice } from './testDevice.fixture';

const DEVICES = 20;
const TEXT = 'A message of ordinary length, as people write them all day.';

export async function bench(): Promise<BenchRow[]> {
  const asha = await testDevice('asha');
  const others: TestDevice[] = [];
  for (let i = 0; i < DEVICES; i++) others.push(await testDevice(`device-${i}`));
  // The answer ends the prekey header in asha's messages, and the third message brings her new
  // ratchet key to the other device. The messages measured later therefore continue a known chain
  // and need no key agreement, which is why `bareCalls` has none.
  for (const other of others) {
    await other.reads(await asha.sends('hello', other));
    await asha.reads(await other.sends('answer', asha));
    await other.reads(await asha.sends('heard', other));
  }
  return [...(await withoutStorage(asha, others)), ...(await withStorage(asha, others))];
}

async function withoutStorage(asha: TestDevice, others: TestDevice[]): Promise<BenchRow[]> {
  const sodium = await getSodium();
  const context = { conversationId: 'chat', messageId: 'message', senderDeviceId: asha.deviceId };
  const records = await Promise.all(
    others.map(({ deviceId }) => asha.store.get<SessionRecord>('session', deviceId)),
  );

  // The advanced record that `encryptSlot` returns is dropped, so all 100 runs start from the same
  // session state and do the same work. `records` has the order of `others`, so index `i` finds
  // the device id for each slot.
  const encrypt = () => {
    const data = associatedDataV3(context);
    const { n, c, contentKey } = encryptBody(sodium, TEXT, data);
    const binding = slotBinding(sodium, data);
    const slots = records.map((record, i) => {
      const { slot } = encryptSlot(sodium, record ?? emptyRecord(), contentKey, binding);
      return [others[i]?.deviceId, serializeSlot(sodium, slot)];
    });
    return serializeEnvelope({ v: ENVELOPE_V3, n, c, k: Object.fromEntries(slots) });
  };

  const [reader] = others;
  if (!reader) return [];
  const text = encrypt();
  const bare = bareCalls(sodium, text);
  const record = await reader.store.get<SessionRecord>('session', asha.deviceId);
  // One envelope can be decrypted 1000 times because the record returned by `decryptSlot` is not
  // kept. With an advanced record, the second run would fail as a duplicate.
  const decrypt = async () => {
    const envelope = parseAnyEnvelope(text);
    const slot = parseSlot(sodium, envelope.k[reader.deviceId]);
    const data = associatedDataV3(context);
    const { payload } = await decryptSlot(sodium, record, slot, slotBinding(sodium, data), {
      local: reader,
      remoteDeviceId: asha.deviceId,
      remoteIdentityKey: asha.identity.pub,
      // A slot of an answered session has no prekey header, so no prekey has to be found.
      loadSignedPreKey: async () => null,
      loadOneTimePreKey: async () => null,
    });
    return decryptBody(sodium, envelope, data, payload);
  };

  return [
    await compare(
      `encrypt a message for ${DEVICES} devices, 100 times`,
      1.5,
      () => repeat(100, () => bare.encrypt(DEVICES)),
      () => repeat(100, encrypt),
    ),
    await compare(
      'decrypt a message, 1000 times',
      1.5,
      () => repeat(1000, bare.decrypt),
      () => repeat(1000, decrypt),
    ),
  ];
}

async function withStorage(asha: TestDevice, others: TestDevice[]): Promise<BenchRow[]> {
  const sodium = await getSodium();
  const { envelope } = await asha.sends(TEXT, ...others);
  const bare = bareCalls(sodium, envelope);
  const key = sodium.randombytes_buf(32);
  const seal = (text: string) => {
    // Each row needs its own nonce.
    const nonce = sodium.randombytes_buf(24);
    const box = sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(text, '', null, nonce, key);
    return sodium.to_base64(concat(nonce, box));
  };
  // Undoes `seal`: the first 24 bytes are the nonce, the rest is the ciphertext with its tag.
  const open = (text: string) => {
    const bytes = sodium.from_base64(text);
    const [nonce, box] = [bytes.subarray(0, 24), bytes.subarray(24)];
    return fromUtf8(sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(null, box, '', nonce, key));
  };
  const write = (rows: string[][]) =>
    asha.database.transaction((connection) =>
      connection.runMany(`REPLACE INTO ${RATCHET_TABLE} VALUES (?, ?, ?, NULL, NULL, 0)`, rows),
    );
  const records = await asha.store.getAll(
    'session',
    others.map(({ deviceId }) => deviceId),
  );
  // Copies asha's real sessions into the namespace 'bare', so that `floor` handles rows of
  // realistic size while `asha.sends` goes on using her own.
  await write([...records].map(([id, record]) => ['bare', id, seal(JSON.stringify(record))]));

  /**
   * The least possible work. Each session is read, decrypted, advanced and encrypted once, and all
   * are written in one commit.
   */
  const floor = async () => {
    const rows = await asha.database.all<{ k: string; v: string }>(
      `SELECT k, v FROM ${RATCHET_TABLE} WHERE ns = 'bare'`,
    );
    bare.encrypt(DEVICES);
    // For 20 devices this commits 21 rows: 20 sessions and one text, just as `SessionManager`
    // stores its sessions together with the cached plaintext. The random id makes each text a new
    // row, while the session rows are replaced.
    await write([
      ...rows.map(({ k, v }) => ['bare', k, seal(JSON.stringify(JSON.parse(open(v))))]),
      ['text', crypto.randomUUID(), seal(TEXT)],
    ]);
  };
  return [
    await compare(
      `encrypt a message for ${DEVICES} devices and save the sessions, 10 times`,
      1.5,
      () => repeat(10, floor),
      () => repeat(10, () => asha.sends(TEXT, ...others)),
      60,
    ),
  ];
}

/** The unavoidable work without any storage: libsodium's calls and the encoding as text. */
function bareCalls(sodium: Sodium, envelopeText: string) {
  const envelope = parseAnyEnvelope(envelopeText);
  const key = sodium.randombytes_buf(32);
  const nonce = sodium.randombytes_buf(24);
  // The time these calls take depends on the length of their input and not on its content, so the
  // buffers can stay zero-filled.
  const data = new Uint8Array(230);
  const slot = new Uint8Array(89);
  const hashed = [new Uint8Array(147), new Uint8Array(192)];

  // `seal` and `open` share key, nonce and associated data. If one of them differed, libsodium
  // would throw on opening instead of doing the work to be timed.
  const seal = (text: Uint8Array | string) =>
    sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(text, data, null, nonce, key);
  const open = (box: Uint8Array) =>
    sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(null, box, data, nonce, key);
  const [sealedKey, keyText, slotText] = [seal(key), sodium.to_base64(key), sodium.to_base64(slot)];
  const [bodyText, nonceText] = [sodium.to_base64(seal(TEXT)), sodium.to_base64(nonce)];
  const dataText = sodium.to_base64(new Uint8Array(90));

  /** Advances the chain and derives the keys of one message, with four HMACs of two hashes each. */
  const takeStep = () => {
    // A stored session holds its chain key, ratchet key and associated data as text.
    for (const text of [keyText, keyText, dataText]) sodium.from_base64(text);
    // Makes 4 × 2 = 8 hash calls per step, so 160 for a message to 20 devices.
    for (let i = 0; i < 4; i++) for (const block of hashed) sodium.crypto_hash(block);
    sodium.to_base64(key);
  };
  return {
    // The body is sealed once and only the content key is sealed per device: 1 + 20 = 21 seals for
    // 20 devices. The context is hashed once too, because all slots share one binding.
    encrypt(devices: number) {
      sodium.randombytes_buf(32);
      sodium.randombytes_buf(24);
      sodium.to_base64(seal(TEXT));
      sodium.to_base64(nonce);
      sodium.crypto_generichash(32, 'context', null);
      for (let i = 0; i < devices; i++) {
        takeStep();
        seal(key);
        sodium.to_base64(slot);
      }
      JSON.stringify(envelope);
    },
    // Opens one slot however many there are, but still parses the whole envelope, which holds the
    // slots of all devices.
    decrypt() {
      JSON.parse(envelopeText);
      sodium.from_base64(slotText);
      sodium.crypto_generichash(32, 'context', null);
      takeStep();
      open(sealedKey);
      sodium.from_base64(nonceText);
      fromUtf8(open(sodium.from_base64(bodyText)));
    },
  };
}

async function repeat(times: number, work: () => unknown): Promise<void> {
  for (let i = 0; i < times; i++) await work();
}
