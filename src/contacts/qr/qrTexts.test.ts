/*
 * Pins down the text formats in both directions: what the builders write or refuse, and what the
 * parser accepts or turns into null. The samples share one id, one key pair and one fingerprint,
 * each just long enough to be valid, so that every refused text differs from a valid one in a
 * specific way.
 */
import { expect, test } from 'vitest';
import {
  buildLinkQr,
  buildProfileQr,
  buildProfileWebLink,
  buildTransferQr,
  parseQrPayload,
} from './qrTexts';

const id = '0b9e7a52-3c1d-4f6a-8b2e-5d4c3b2a1f0e';
/**
 * 21 × 2 + 1 = 43 characters each. The endings cover the two characters that only the URL variant
 * of base64 has.
 */
const keys = { secret: `${'Sa'.repeat(21)}-`, publicKey: `${'Kb'.repeat(21)}_` };
const triple = `${id}:${keys.secret}:${keys.publicKey}`;
const fingerprint = '0123456789'.repeat(3);
const asha = { kind: 'profile', username: 'asha_k' };

// A colon inside the secret has to be refused, because it would shift the parts that are separated
// by colons.
test('QR codes and profile links are written in the agreed format, and invalid parts are refused', () => {
  expect(buildLinkQr({ linkId: id.toUpperCase(), ...keys })).toBe(`halu-link:${triple}`);
  expect(buildTransferQr({ transferId: id, ...keys })).toBe(`halu-transfer:${triple}`);
  expect(buildProfileQr('asha_k', fingerprint)).toBe(`halu://u/asha_k?fp=${fingerprint}`);
  expect(buildProfileQr(' Asha_K ', '')).toBe('halu://u/asha_k');
  expect(buildProfileWebLink('https://halu.test//', 'Asha_K')).toBe('https://halu.test/u/asha_k');
  expect(() => buildLinkQr({ ...keys, linkId: id, secret: 'a:b' })).toThrow('Invalid secret');
  expect(() => buildProfileQr('a/b')).toThrow('Invalid username');
  expect(() => buildProfileQr('asha_k', '1')).toThrow('Invalid fingerprint');
});

// Usernames and ids come back in lower case. In the text with two question marks, the query ends
// at the second one, so its invalid fingerprint is never looked at.
test.each([
  [`halu-link:${triple.replace(id, id.toUpperCase())}`, { kind: 'link', linkId: id, ...keys }],
  [`halu-transfer:${triple}`, { kind: 'transfer', transferId: id, ...keys }],
  [' HALU://u/Asha_K/\n', asha],
  ['halu://u/asha%5Fk?a=1?fp=1', asha],
  [`halu://u/asha_k?from=qr&fp=${fingerprint}`, { ...asha, fingerprint }],
  [`https://any.host:8443/u/asha_k?fp=${fingerprint}#top`, { ...asha, fingerprint }],
  ['@Asha_K', asha],
])('%s is recognised', (text, payload) => {
  expect(parseQrPayload(text)).toStrictEqual(payload);
});

// The long query makes 16 + 500 = 516 characters, which is over the limit of 512.
test.each([
  '',
  `HALU-LINK:${triple}`,
  `halu-link:${triple}:more`,
  `halu-link:${triple}x`,
  `halu-link:${triple.replace('Sa', 'S+')}`,
  `halu-transfer:${id}:${keys.secret}:${keys.secret}`,
  'halu://U/asha_k',
  'halu://u/asha_k/more',
  'halu://u/as',
  'halu://u/asha%E0',
  'halu://u/asha_k?fp=',
  `halu://u/asha_k?fp=${fingerprint.slice(1)}`,
  `halu://u/asha_k?${'a'.repeat(500)}`,
  'http://halu.test/u/asha_k',
  '@asha.k',
])('"%s" is not recognised', (text) => {
  expect(parseQrPayload(text)).toBeNull();
});
