/*
 * These tests pin two rules: how long an invite link stays valid, and which texts Guardian counts
 * as invites. The first needs nothing but a plain object and a given time, the second needs its
 * environment set before Guardian loads.
 */
import { expect, test, vi } from 'vitest';
import { inviteExpired } from './invite';

test('an invite is valid up to the last millisecond of its age', () => {
  const createdAt = new Date(0).toISOString();
  const invite = {
    code: 'a',
    spaceId: 's',
    inviterId: 'i',
    maxUses: 0,
    uses: 9,
    maxAgeSec: 1800,
    createdAt,
  };
  expect([1_800_000, 1_800_001].map((now) => inviteExpired(invite, now))).toEqual([false, true]);
  // No time is passed, so decades have gone by since 1970, and still a zero age never expires.
  expect(inviteExpired({ ...invite, maxAgeSec: 0 })).toBe(false);
});

test('Guardian recognises our own invite links, and those of the hosts in the setting', async () => {
  vi.stubEnv('EXPO_PUBLIC_WEB_URL', 'https://halu.test');
  vi.stubEnv('EXPO_PUBLIC_OTHER_INVITE_HOSTS', 'one.test, two.test');
  // links.ts derives its host while loading, so the import has to wait until both variables are
  // stubbed.
  const { findBrokenRule } = await import('./guardian');
  const rule = {
    id: 'r',
    spaceId: 's',
    name: 'Invites',
    kind: 'invites' as const,
    keywords: [],
    enabled: true,
    exemptRoleIds: [],
  };
  const texts = [
    'come to HALU.test/s/abc',
    'two.test/abc',
    'Halu://s/abc',
    'https://halu.test/u/asha',
    'a/s/b',
    'one.test',
  ];
  expect(texts.filter((text) => findBrokenRule([rule], [], text))).toEqual(texts.slice(0, 3));
});
