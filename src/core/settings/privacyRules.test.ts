/*
 * Checks the pure rules for privacy settings, without a backend or a store. Rows are turned into
 * settings and back, where reading replaces bad values but writing throws on them. The other tests
 * start from the defaults and change one setting, to show its effect on receipts and on the timer
 * of a chat.
 */
import { expect, test } from 'vitest';
import {
  DEFAULT_PRIVACY,
  defaultTimerForNewChat,
  fromRow,
  receiptKindToSend,
  toRow,
  visibleStatus,
} from './privacyRules';

test('missing and invalid values of a row are replaced by the defaults', () => {
  const row = { read_receipts: false, last_seen: 'contacts', default_disappearing_seconds: 300 };
  const chosen = { readReceipts: false, lastSeen: 'contacts', defaultDisappearingSeconds: 300 };
  expect(fromRow(row)).toEqual({ ...DEFAULT_PRIVACY, ...chosen });
  expect(fromRow(null)).toEqual(DEFAULT_PRIVACY);
  // Each row has one wrong value, so a single missing check would fail. The first timer is one
  // second more than 365 days.
  for (const wrong of [
    { last_seen: 'family' },
    { read_receipts: 0 },
    { default_disappearing_seconds: 31_536_001 },
    { default_disappearing_seconds: 1.5 },
  ])
    expect(fromRow(wrong)).toEqual(DEFAULT_PRIVACY);
});

test('only given fields are written, and no invalid ones', () => {
  expect(toRow({ showOnline: false, lastSeen: 'nobody' })).toEqual({
    show_online: false,
    last_seen: 'nobody',
  });
  // The cast only gets the value past the type checker, so that the check at run time is reached.
  expect(() => toRow({ lastSeen: 'family' as 'nobody' })).toThrow('Invalid last seen setting');
  expect(() => toRow({ defaultDisappearingSeconds: -1 })).toThrow('Invalid timer');
});

test('without read receipts, neither side sees that a message was read', () => {
  const silent = { ...DEFAULT_PRIVACY, readReceipts: false };
  expect(receiptKindToSend('read', DEFAULT_PRIVACY)).toBe('read');
  expect(receiptKindToSend('read', silent)).toBe('delivered');
  expect(visibleStatus('read', silent)).toBe('delivered');
  expect(visibleStatus('sent', silent)).toBe('sent');
});

test('only a new chat gets the default timer', () => {
  const settings = { ...DEFAULT_PRIVACY, defaultDisappearingSeconds: 86_400 };
  const newChat = { hasMessages: false, currentTimerSeconds: 0 };
  expect(defaultTimerForNewChat(settings, newChat)).toBe(86_400);
  expect(defaultTimerForNewChat(DEFAULT_PRIVACY, newChat)).toBeNull();
  // One condition changes at a time, because either messages or a running timer must be enough to
  // keep the default away.
  expect(defaultTimerForNewChat(settings, { ...newChat, hasMessages: true })).toBeNull();
  expect(defaultTimerForNewChat(settings, { ...newChat, currentTimerSeconds: 300 })).toBeNull();
});
