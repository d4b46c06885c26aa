/*
 * Checks that two devices agree on a key, that chunks are bound to their place, and that bad keys
 * and sizes are refused. Both sides derive their key from the same `shared` fields and their own
 * key pair, so one successful decryption shows that the keys match.
 */
import { expect, test } from 'vitest';
import { utf8 } from '@/core/crypto/bytes';
import { getSodium } from '@/platform/crypto/sodium';
import {
  countChunks,
  decryptChunk,
  deriveTransferKey,
  encryptChunk,
  generateEphemeralKeyPair,
  generateQrSecret,
} from './transferCrypto';

const sodium = await getSodium();
const [receiver, sender] = [generateEphemeralKeyPair(sodium), generateEphemeralKeyPair(sodium)];
const place = { transferId: 'abc', index: 1, count: 3 };
const shared = {
  transferId: 'abc',
  secret: generateQrSecret(sodium),
  receiverPublicKey: receiver.publicKey,
  senderPublicKey: sender.publicKey,
};
/**
 * `other` is spread last, so a test can replace a single input and leave the rest valid.
 */
const keyOfReceiver = (other = {}) =>
  deriveTransferKey(sodium, {
    ...shared,
    mySecretKey: receiver.secretKey,
    theirPublicKey: sender.publicKey,
    ...other,
  });
const keyOfSender = deriveTransferKey(sodium, {
  ...shared,
  mySecretKey: sender.secretKey,
  theirPublicKey: receiver.publicKey,
});
const chunk = encryptChunk(sodium, keyOfSender, place, utf8('hello'));

test('a chunk can be decrypted only at its own position, and only with the secret from the code', () => {
  expect(decryptChunk(sodium, keyOfReceiver(), place, chunk)).toEqual(utf8('hello'));
  // Each case changes one thing: the secret, the index, the count, the transfer id or the text.
  // Damaged text must fail with the same message as a wrong key.
  for (const [key, at, text] of [
    [keyOfReceiver({ secret: generateQrSecret(sodium) }), place, chunk],
    [keyOfReceiver(), { ...place, index: 0 }, chunk],
    [keyOfReceiver(), { ...place, count: 2 }, chunk],
    [keyOfReceiver(), { ...place, transferId: 'abd' }, chunk],
    [keyOfReceiver(), place, chunk.slice(0, 32)],
    [keyOfReceiver(), place, '!'],
  ] as const)
    expect(() => decryptChunk(sodium, key, at, text)).toThrow('failed authentication');
});

test('a public key that would make the shared secret zero is rejected', () => {
  expect(() => keyOfReceiver({ theirPublicKey: 'A'.repeat(43) })).toThrow(
    'Invalid transfer public key',
  );
});

test('a transfer has 1 to 1024 chunks', () => {
  // An empty snapshot still counts as one chunk, because the receiver does not finish with a total
  // of 0. One byte more than 196,608 needs a second chunk.
  expect([0, 196608, 196609, 1024 * 196608].map(countChunks)).toEqual([1, 1, 2, 1024]);
  // One byte over the limit of 201,326,592 must throw instead of giving 1025.
  expect(() => countChunks(1024 * 196608 + 1)).toThrow('too large to transfer in one go');
});
