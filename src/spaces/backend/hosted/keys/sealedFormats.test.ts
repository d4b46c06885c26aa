/*
 * Checks the text form of encrypted messages and the packing of attachments. Texts go through
 * sealing or packing and back, and damaged or hostile input is fed straight to the reading side,
 * which has to answer with null, the plain text or a shorter list instead of throwing.
 */
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { openText, packBody, sealText, unpackBody } from './sealedFormats';

const enc = { key: 'k'.repeat(43), nonce: 'n'.repeat(32) };
const cat = {
  id: 'a',
  name: 'cat.png',
  mime: 'image/png',
  url: 'https://halu.test/a',
  size: 3,
  enc,
};

test('an encrypted text consists of a nonce and a secret box, and opens only with its key', async () => {
  const sodium = await getSodium();
  const key = new Uint8Array(32).fill(7);
  const sealed = sealText(sodium, key, 'चाय 😀');
  const [, nonce = '', box = ''] = /^\{"v":1,"n":"(.{32})","c":"(.+)"\}$/.exec(sealed) ?? [];
  const bytes = sodium.crypto_secretbox_open_easy(
    sodium.from_base64(box),
    sodium.from_base64(nonce),
    key,
  );
  expect(new TextDecoder().decode(bytes)).toBe('चाय 😀');
  // With another key the box does not open. The text 'null' is valid JSON but has no fields to
  // read, which throws inside openText and also ends in null.
  expect([openText(sodium, new Uint8Array(32), sealed), openText(sodium, key, 'null')]).toEqual([
    null,
    null,
  ]);
});

test('a message without attachments is packed as its plain text, and no typed text is read as a packed body', () => {
  expect(packBody('hello', [])).toBe('hello');
  const packed = packBody('hello', [cat]);
  expect(JSON.parse(packed)).toEqual({ v: 2, t: 'hello', a: [cat] });
  expect(unpackBody(packed)).toEqual({ content: 'hello', attachments: [cat] });
  // The typed text itself starts like a packed body, so it is wrapped once more, and unpacking
  // removes just that outer layer.
  expect(unpackBody(packBody(packed, []))).toEqual({ content: packed, attachments: [] });
  for (const body of ['{"v":2', '{"v":2,"t":7,"a":[]}'])
    expect(unpackBody(body)).toEqual({ content: body, attachments: [] });
});

test('from encrypted attachments of other members, only those with a safe URL and valid fields are used', () => {
  const a = [
    null,
    { ...cat, url: 'javascript:alert(1)' },
    { ...cat, url: 'file:///data/halu.db' },
    { ...cat, enc: { key: 7 } },
    { url: cat.url, name: '../../a.txt', mime: {}, size: '3', width: -1, height: 1, pending: true },
  ];
  // Only the last entry survives: its URL stands in for the missing id, the name loses its path,
  // and fields of the wrong type are dropped.
  expect(unpackBody(JSON.stringify({ v: 2, t: '', a })).attachments).toEqual([
    { id: cat.url, url: cat.url, name: 'a.txt', mime: 'application/octet-stream' },
  ]);
});
