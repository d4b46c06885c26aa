/*
 * Checks how prekeys are made and signed, and which bundles verifyBundle accepts. One valid bundle
 * is built from fresh keys, and the tests change single fields of it to reach each reason for
 * refusal. Node's own Ed25519 serves as a second implementation, which fixes the signed bytes
 * independently of the code under test.
 */
import { createPublicKey, verify } from 'node:crypto';
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { InvalidBundleError } from './decryptionErrors';
import {
  generateIdentityKeyPair,
  generateSigningKeyPair,
  signIdentityKey,
  verifyIdentityBinding,
} from './identityKeys';
import {
  generateOneTimePreKeys,
  generateSignedPreKey,
  type PreKeyBundle,
  verifyBundle,
  verifySignedPreKey,
} from './preKeys';

const sodium = await getSodium();
const identity = generateIdentityKeyPair(sodium);
const signing = generateSigningKeyPair(sodium);
const otherSigning = generateSigningKeyPair(sodium);
/**
 * The signature covers the id, so the bundle below must name 7 as well.
 */
const signedPreKey = generateSignedPreKey(sodium, 7, signing.priv);
const binding = signIdentityKey(sodium, identity.publicKey, signing.priv);

/**
 * The identity key can stand in as the one-time prekey, since verifyBundle checks only its format.
 * Id 0 is the lowest one allowed.
 */
const bundle: PreKeyBundle = {
  deviceId: 'tablet',
  userId: 'bela',
  identityKey: identity.publicKey,
  signingKey: signing.pub,
  identitySignature: binding,
  signedPreKeyId: 7,
  signedPreKey: signedPreKey.pub,
  signedPreKeySignature: signedPreKey.signature,
  oneTimePreKeyId: 0,
  oneTimePreKey: identity.publicKey,
};
const pinned = { identityKey: identity.publicKey, signingKey: signing.pub };

test("signatures cover the label, the id and the key, and Node's Ed25519 accepts them", () => {
  const publicKey = createPublicKey({
    key: { kty: 'OKP', crv: 'Ed25519', x: signing.pub },
    format: 'jwk',
  });
  // Ed25519 does its own hashing, so Node takes null as the algorithm.
  const isValid = (label: string, hex: string, signature: string) =>
    verify(
      null,
      Buffer.concat([Buffer.from(label), Buffer.from(hex, 'hex')]),
      publicKey,
      Buffer.from(signature, 'base64url'),
    );
  const hexOf = (key: string) => Buffer.from(key, 'base64url').toString('hex');

  expect(isValid('Halu-IdentityBinding-1', hexOf(identity.publicKey), binding)).toBe(true);
  // The id is signed as four bytes with the highest first, so 7 becomes 00000007. The labels are
  // written out here, so that changing one in the code fails the test.
  expect(
    isValid('Halu-SignedPreKey-1', `00000007${hexOf(signedPreKey.pub)}`, signedPreKey.signature),
  ).toBe(true);
});

test('a signature for another id, key or signer is refused without an exception', () => {
  const { pub, signature } = signedPreKey;
  expect(verifySignedPreKey(sodium, signing.pub, 7, pub, signature)).toBe(true);
  expect(verifySignedPreKey(sodium, signing.pub, 8, pub, signature)).toBe(false);
  expect(verifySignedPreKey(sodium, signing.pub, 7, identity.publicKey, signature)).toBe(false);
  expect(verifyIdentityBinding(sodium, identity.publicKey, otherSigning.pub, binding)).toBe(false);
  // Padding or extra characters are refused too, even though the key or signature before them is
  // right.
  expect(verifyIdentityBinding(sodium, identity.publicKey, `${signing.pub}=`, binding)).toBe(false);
  expect(verifyIdentityBinding(sodium, identity.publicKey, signing.pub, `${binding}AA`)).toBe(
    false,
  );
});

test('a valid bundle passes, with or without a one-time prekey or a pinned signing key', () => {
  for (const change of [
    {},
    { oneTimePreKey: null },
    { oneTimePreKey: null, oneTimePreKeyId: null },
  ])
    verifyBundle(sodium, { ...bundle, ...change }, pinned);
  // Without a pinned signing key, the bundle's own key is accepted if its binding is valid.
  verifyBundle(sodium, bundle, { ...pinned, signingKey: null });
});

/**
 * One more than MAX_PREKEY_ID, 2147483647.
 */
const tooHigh = 2 ** 31;

// The rows follow the order of the checks. The first one breaks the signing key as well, which
// shows that the identity key is compared first.
test.each<[string, Partial<PreKeyBundle>]>([
  ['identity key does not match pinned key', { identityKey: signedPreKey.pub, signingKey: '' }],
  ['signing key does not match pinned key', { signingKey: otherSigning.pub }],
  ['identity binding signature is invalid', { identitySignature: signedPreKey.signature }],
  ['signed prekey signature is invalid', { signedPreKeyId: tooHigh }],
  ['signed prekey signature is invalid', { signedPreKey: identity.publicKey }],
  ['malformed one-time prekey', { oneTimePreKeyId: null }],
  ['malformed one-time prekey', { oneTimePreKeyId: tooHigh }],
  ['malformed one-time prekey', { oneTimePreKey: 'short' }],
])('a bundle is refused: %s', (reason, change) => {
  expect(() => verifyBundle(sodium, { ...bundle, ...change }, pinned)).toThrow(
    new InvalidBundleError(reason),
  );
});

test('prekey ids continue at 0 after the highest id', () => {
  // Ids are taken modulo 2147483647, so 2147483646 + 1 gives 0 and the next one 1.
  const preKeys = generateOneTimePreKeys(sodium, 2147483646, 3, 5);
  expect(preKeys.map(({ id }) => id)).toEqual([2147483646, 0, 1]);
  // Ids may wrap around, but each prekey needs a key pair of its own.
  expect(new Set(preKeys.map(({ priv }) => priv)).size).toBe(3);
});
