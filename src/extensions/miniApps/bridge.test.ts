/*
 * Tests the bridge between a mini app's page and the app, from both ends. The first test runs the
 * real page script and the injected responses in a separate context. The others check the limits
 * of requests, the comparison of addresses and the stability of user ids.
 */
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import {
  bridgeResponse,
  isAllowedNavigation,
  opaqueUserId,
  parseBridgeMessage,
  responseInjection,
} from './bridge';
import { BRIDGE_CLIENT_JS } from './page/bridgeClient';

const APP = 'https://app.example.com/start';

test('a page in a web view gets its response, but another site that replaced it does not', async () => {
  const sent: string[] = [];
  // Starts at another site and is changed below, before the second response.
  const location = { origin: 'https://other.example.com' };
  const page = {
    location,
    addEventListener() {},
    ReactNativeWebView: { postMessage: (text: string) => sent.push(text) },
  };
  // The page is its own `window`, so a script finds the same values with and without the prefix.
  const run = (script: string) => runInNewContext(script, Object.assign(page, { window: page }));
  run(BRIDGE_CLIENT_JS);
  const asked = run('Halu.sendData("hi")');
  const request = parseBridgeMessage(sent[0]);
  expect(request).toMatchObject({ method: 'sendData', data: '"hi"' });

  const answer = (result: string) =>
    run(responseInjection(bridgeResponse(request?.id ?? '', { ok: true, result }), APP));
  // Must have no effect, or the promise would resolve with this text.
  answer('for the wrong site');
  location.origin = 'https://app.example.com';
  // The text would end a badly quoted string and run as code. It has to arrive unchanged.
  answer('");\u2028throw 1;//');
  expect(await asked).toBe('");\u2028throw 1;//');
});

test('malformed and too large requests are ignored', () => {
  // 2047 characters of 2 bytes plus two quotes make 4096 bytes of JSON, which is still accepted.
  // The extra "x" below makes it 4097.
  const request = { halu: 1, id: 'r1', method: 'sendData', data: 'é'.repeat(2047) };
  expect(parseBridgeMessage(request)).not.toBeNull();
  const circle: unknown[] = [];
  circle.push(circle);
  const mistakes = [
    { data: `${request.data}x` },
    { data: undefined },
    { data: circle },
    { id: 'r.1' },
    { id: 'r'.repeat(65) },
    { halu: '1' },
    { method: 'readChat' },
  ];
  // Padding with spaces keeps the JSON valid, so only its length is wrong: 8705 is one more than 2
  // * 4096 + 512.
  const wrong = [
    ...mistakes.map((mistake) => ({ ...request, ...mistake })),
    JSON.stringify(request).padEnd(8705),
    'no JSON',
    null,
  ];
  expect(wrong.map(parseBridgeMessage).filter(Boolean)).toEqual([]);
});

// Origins are compared as text without regard to case, so even the default port 443 makes a
// difference when written out.
test.each([
  ['HTTPS://APP.example.com?page=2', true],
  ['about:blank', true],
  ['https://app.example.com.evil.example/', false],
  ['https://app.example.com@evil.example/', false],
  ['https://app.example.com:443/', false],
  ['http://app.example.com/', false],
])('%s belongs to the mini app: %s', (address, isAllowed) => {
  expect(isAllowedNavigation(address, APP)).toBe(isAllowed);
});

test('the user id that a page gets never changes, because bots store it', async () => {
  // BLAKE2b-128 of "halu-miniapp-v1|bot|asha", computed with another implementation.
  expect(opaqueUserId(await getSodium(), 'asha', 'bot')).toBe('7c44aa5992a093181c20cb5594f2d987');
});
