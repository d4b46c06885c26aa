/*
 * Checks the invite link helpers: the token format, building and parsing links, the state of an
 * invite and the texts for outcomes. The tests pass a fixed time and host, so their results don't
 * depend on the clock or the app's configuration.
 */
import { expect, test } from 'vitest';
import { t } from '@/i18n/translate';
import {
  buildInviteUrl,
  expiryFromNow,
  type GroupInvite,
  inviteState,
  inviteStatusText,
  isValidInviteToken,
  parseInviteLink,
} from './inviteLinks';

/**
 * Exactly 22 characters, the shortest valid length, so `TOKEN.slice(1)` is one too short.
 */
const TOKEN = 'abcdefghijklmnopqr_-09';
const NOW = Date.parse('2026-12-26T10:00:00.000Z');

test('a token has 22 to 64 letters, digits, dashes and underscores', () => {
  const tokens = [
    TOKEN,
    'x'.repeat(64),
    TOKEN.slice(1),
    'x'.repeat(65),
    `${TOKEN}=`,
    `${TOKEN}\n`,
    7,
  ];
  // The first two tokens sit on the limits of 22 and 64. The other five fail: 21 and 65
  // characters, a "=", a trailing line break and a number.
  expect(tokens.map(isValidInviteToken)).toEqual([true, true, ...Array(5).fill(false)]);
});

// A host is trimmed, lowercased and stripped of its scheme and trailing slashes. One without a
// dot, with a path or empty gives a link with the app's own scheme, and parsing has to return the
// token in both cases.
test.each([
  ['halu.example', `https://halu.example/join/${TOKEN}`],
  [' HTTPS://Halu.example:8080// ', `https://halu.example:8080/join/${TOKEN}`],
  ['localhost:8080', `halu://join/${TOKEN}`],
  ['halu.example/path', `halu://join/${TOKEN}`],
  ['', `halu://join/${TOKEN}`],
])('with the host %j, a link reads %s', (host, url) => {
  expect(buildInviteUrl(TOKEN, host)).toBe(url);
  expect(parseInviteLink(url, host)).toBe(TOKEN);
  expect(() => buildInviteUrl('short', host)).toThrow('Invalid invite token');
});

// The `exp` link passes despite its different host, because hosts are compared only for web links
// and links without a scheme.
test.each([
  ` ${TOKEN} `,
  `halu://join/${TOKEN}`,
  `exp://192.168.0.5:8081/--/join/${TOKEN}`,
  `https://HALU.example/JOIN/${TOKEN}/?from=mail#top`,
  `halu.example/join/${TOKEN}`,
  `/join/${TOKEN}`,
])('a token is found in %s', (text) => expect(parseInviteLink(text, 'halu.example')).toBe(TOKEN));

// The last text has a million characters. The length limit rejects it before the pattern runs,
// which keeps this test fast.
test.each([
  '',
  'hello',
  `https://other.example/join/${TOKEN}`,
  `ftp://halu.example/join/${TOKEN}`,
  `https://halu.example/join/${TOKEN}/more`,
  `https://halu.example/join/${TOKEN.slice(1)}`,
  'a/'.repeat(500_000),
])('no token is found in %.60s', (text) =>
  expect(parseInviteLink(text, 'halu.example')).toBeNull(),
);

test('if the app has no invite host, it accepts links of every host', () => {
  expect(parseInviteLink(`https://other.example/join/${TOKEN}`)).toBe(TOKEN);
});

test('an invite is active until it is revoked, has expired or is used up', () => {
  const open: GroupInvite = {
    id: '1',
    conversationId: '2',
    token: TOKEN,
    createdAt: '2026-12-26T09:00:00Z',
    expiresAt: null,
    maxUses: null,
    uses: 5,
    requiresApproval: false,
    revokedAt: null,
  };
  // The same instant as `NOW`, written with an offset. An invite counts as expired from this very
  // moment, and one millisecond earlier it is still active.
  const expiresAt = '2026-12-26T10:00:00+00:00';
  const state = (changes: Partial<GroupInvite>) => inviteState({ ...open, ...changes }, NOW);
  expect(state({})).toBe('active');
  expect(state({ maxUses: 6 })).toBe('active');
  expect(state({ maxUses: 5 })).toBe('full');
  // When several reasons apply, revoked wins over expired, and expired wins over full.
  expect(state({ maxUses: 5, expiresAt })).toBe('expired');
  expect(state({ expiresAt, revokedAt: open.createdAt })).toBe('revoked');
  expect(inviteState({ ...open, expiresAt }, NOW - 1)).toBe('active');
});

test('an expiry in seconds becomes a date, and an unknown outcome reads like an invalid invite', () => {
  expect(expiryFromNow(null, NOW)).toBeNull();
  expect(expiryFromNow(3600, NOW)).toBe('2026-12-26T11:00:00.000Z');
  expect(inviteStatusText(t, 'group_full')).toBe('This group is full.');
  // "constructor" guards against looking the status up in a plain object, where an inherited
  // property would be found.
  for (const status of ['invalid', 'valid', 'constructor'])
    expect(inviteStatusText(t, status)).toBe("This invite link isn't valid.");
});
