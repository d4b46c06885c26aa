import { createPrivateKey, createPublicKey, diffieHellman, hkdfSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { DecryptionError, InvalidBundleError } from './decryptionErrors';
import {
  generateSigningKeyPair,
  generateX25519KeyPair,
  type KeyPair,
  signIdentityKey,
} from './identityKeys';
import { generateOneTimePreKeys, generateSignedPreKey, type PreKeyBundle } from './preKeys';
import { x3dhInitiate, x3dhRespond } from './x3dh';

const sodium = await getSodium();
const phone = { deviceId: 'phone', identity: generateX25519KeyPair(sodium) };
const tablet = { deviceId: 'tablet-2', identity: generateX25519KeyPair(sodium) };
const signing = generateSigningKeyPair(sodium);
const signedPreKey = generateSignedPreKey(sodium, 7, signing.priv);
const [oneTimePreKey = null] = generateOneTimePreKeys(sodium, 9, 1);

const bundle: PreKeyBundle = {
  deviceId: tablet.deviceId,
  userId: 'bela',
  identityKey: tablet.identity.pub,
  signingKey: signing.pub,
  identitySignature: signIdentityKey(sodium, tablet.identity.pub, signing.priv),
  signedPreKeyId: 7,
  signedPreKey: signedPreKey.pub,
  signedPreKeySignature: signedPreKey.signature,
  oneTimePreKeyId: null,
  oneTimePreKey: null,
};
const withOneTime = { ...bundle, oneTimePreKeyId: 9, oneTimePreKey: oneTimePreKey?.pub ?? null };
const pinned = { identityKey: tablet.identity.pub, signingKey: null };

/** Computes the shared secret from the responder's keys, with Node's own cryptography. */
function expectedSecret(ek: string, withOneTimePreKey: boolean) {
  const shared = (own: KeyPair, x: string) => {
    const key = { kty: 'OKP', crv: 'X25519' };
    return diffieHellman({
      privateKey: createPrivateKey({ key: { ...key, x: own.pub, d: own.priv }, format: 'jwk' }),
      publicKey: createPublicKey({ key: { ...key, x }, format: 'jwk' }),
    });
  };
  const input = Buffer.concat([
    Buffer.alloc(32, 0xff),
    shared(signedPreKey, phone.identity.pub),
    shared(tablet.identity, ek),
    shared(signedPreKey, ek),
    ...(withOneTimePreKey && oneTimePreKey ? [shared(oneTimePreKey, ek)] : []),
  ]);
  return new Uint8Array(hkdfSync('sha512', input, Buffer.alloc(64), 'Halu-X3DH-1', 32));
}

test.each([
  ['with', withOneTime, { s: 7, o: 9 }],
  ['without', bundle, { s: 7 }],
])('both devices compute the same secret %s a one-time prekey', (_, published, ids) => {
  const { sk, ad, header } = x3dhInitiate(sodium, phone, published, pinned);
  expect(header).toStrictEqual({ ik: phone.identity.pub, ek: header.ek, ...ids });
  expect(sk).toEqual(expectedSecret(header.ek, 'o' in ids));

  const used = 'o' in ids ? oneTimePreKey : null;
  expect(x3dhRespond(sodium, tablet, 'phone', header, signedPreKey, used)).toEqual({ sk, ad });
  expect(Buffer.from(ad).toString('latin1')).toBe(
    Buffer.concat([
      Buffer.from(phone.identity.pub, 'base64url'),
      Buffer.from(tablet.identity.pub, 'base64url'),
      Buffer.from('\0\0\0\x05phone\0\0\0\x08tablet-2'),
    ]).toString('latin1'),
  );
});

test('a key that would make all shared secrets equal is refused, even if it is signed', () => {
  const zero = 'A'.repeat(43);
  const message = Buffer.concat([Buffer.from('Halu-SignedPreKey-1\0\0\0\x07'), Buffer.alloc(32)]);
  const signedPreKeySignature = sodium.to_base64(
    sodium.crypto_sign_detached(message, sodium.from_base64(signing.priv)),
  );
  const weak = { ...bundle, signedPreKey: zero, signedPreKeySignature };
  expect(() => x3dhInitiate(sodium, phone, weak, pinned)).toThrow(
    new InvalidBundleError('bundle contains an invalid public key'),
  );
});

test('a session cannot be started a second time with another form of its ephemeral key', () => {
  const { header } = x3dhInitiate(sodium, phone, bundle, pinned);
  const key = Buffer.from(header.ek, 'base64url');
  key.writeUInt8(key.readUInt8(31) | 128, 31);
  const renamed = { ...header, ek: key.toString('base64url') };
  expect(() => x3dhRespond(sodium, tablet, 'phone', renamed, signedPreKey, null)).toThrow(
    DecryptionError,
  );
});
