/*
 * Tests the signal codec, the parsers of signal content and the filter for ICE servers, with real
 * key pairs instead of mocks. The codecs share one map of keys, which stands in for the key
 * directory, so a signal sealed by one name can be opened by another as in a real call.
 */
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { sanitizeIceServers } from '../connection/iceConfig';
import { createSignalCodec } from './signalCodec';
import { parseCandidates, parseSdpPayload } from './signalData';

const sodium = await getSodium();
const keys = new Map(
  ['asha', 'bela', 'mallory'].map((name) => [name, sodium.crypto_box_keypair()]),
);

/**
 * Each codec starts with its own counter and an empty memory. Two codecs for the same device and
 * stay therefore both begin at 1, which is why the test below needs another stay for its second
 * signal.
 */
const codecOf = (myDeviceId: string, callId = 'call', sessionId = 'stay') =>
  createSignalCodec({
    callId,
    myDeviceId,
    sessionId,
    withSecretKey: async (work) =>
      work(sodium, sodium.to_base64(keys.get(myDeviceId)?.privateKey ?? new Uint8Array())),
    async resolveDevice(deviceId) {
      const key = keys.get(deviceId)?.publicKey;
      return key ? { deviceId, userId: deviceId, publicKey: sodium.to_base64(key) } : null;
    },
  });

test('a signal can be opened only once, and only by its recipient', async () => {
  const bela = codecOf('bela');
  const signal = await codecOf('asha').seal('bela', 'offer', { sdp: 'v=0' });
  expect(await codecOf('mallory').open(signal)).toBeNull();
  expect(await bela.open(signal)).toMatchObject({
    from: { deviceId: 'asha' },
    message: { type: 'offer', data: { sdp: 'v=0' }, seq: 1 },
  });
  expect(await bela.open(signal)).toBeNull();
  expect(
    await bela.open(await codecOf('asha', 'call', 'next stay').seal('bela', 'bye', {})),
  ).not.toBeNull();
});

// Each row seals a signal, overwrites some of its outer fields and lets bela open it. In the
// first, bela tries asha's key on a box made with mallory's, which fails. In the second and third
// the box does open, because asha and bela share one key for both directions and all calls, and
// only the repeated fields inside reveal the change.
test.for([
  ['in the name of another', codecOf('mallory'), 'bela', { from: 'asha' }, 'failed authentication'],
  [
    'turned back to its sender',
    codecOf('bela'),
    'asha',
    { from: 'asha', to: 'bela' },
    'binding mismatch',
  ],
  ['taken from another call', codecOf('asha', 'old'), 'bela', { call: 'call' }, 'binding mismatch'],
  ['of an unknown device', codecOf('asha'), 'bela', { from: 'nobody' }, 'unknown or revoked'],
  ['that is too long', codecOf('asha'), 'bela', { c: 'A'.repeat(200_001) }, 'Malformed signal'],
] as const)('a signal %s is refused', async ([, sender, to, changes, refusal]) => {
  const signal = { ...(await sender.seal(to, 'bye', {})), ...changes };
  await expect(codecOf('bela').open(signal)).rejects.toThrow(refusal);
});

test('session descriptions and candidates of a signal are dropped if they are malformed, too long or too many', () => {
  const offer = (length: number) => ({ type: 'offer', sdp: 'v'.repeat(length) });
  // An empty text, the longest allowed one and one character more.
  expect([0, 100_000, 100_001].map((length) => !!parseSdpPayload(offer(length), 'offer'))).toEqual([
    false,
    true,
    false,
  ]);
  expect(parseSdpPayload(offer(1), 'answer')).toBeNull();
  // The last of these is one character over the limit of 2047. None of the three may count towards
  // the 100 that are kept.
  const odd = [null, { candidate: 7 }, { candidate: 'c'.repeat(2048) }];
  const candidates = [...odd, ...Array(150).fill({ candidate: 'c', sdpMid: 0, more: 1 })];
  expect(parseCandidates({ candidates })).toEqual(
    Array(100).fill({ candidate: 'c', sdpMid: null, sdpMLineIndex: null }),
  );
});

test('STUN and TURN servers that would make a connection throw are dropped', () => {
  const relay = { username: 'u', credential: 'c' };
  // The scheme may be in capitals. A numeric username costs the second entry its TURN address but
  // not its STUN address, and the last entry goes because no usable address is left.
  expect(
    sanitizeIceServers([
      null,
      { urls: 'TURN:a.test', ...relay, more: 1 },
      { urls: ['turn:b.test', 'stun:b.test'], username: 7, credential: 'c' },
      { urls: ['https://c.test', 'stun:'], ...relay },
    ]),
  ).toEqual([{ urls: ['TURN:a.test'], ...relay }, { urls: ['stun:b.test'] }]);
});
