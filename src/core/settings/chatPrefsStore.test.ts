/*
 * Tests that drafts are cut and blank ones dropped, and that a flag that doesn't change tells no
 * subscriber.
 */
import { expect, test } from 'vitest';
import { useChatPrefsStore } from './chatPrefsStore';
import { useScreenProtectionStore } from './screenProtection';

const prefs = () => useChatPrefsStore.getState();

test('a draft keeps spaces and its first 5000 characters, and is removed when blank', () => {
  prefs().setDraft('a', ` ${'x'.repeat(5500)}`);
  // The leading space counts towards the 5000 characters, so 4999 of the 5500 letters remain.
  expect(prefs().drafts).toEqual({ a: ` ${'x'.repeat(4999)}` });
  prefs().setDraft('a', ' \n ');
  expect(prefs().drafts).toEqual({});
});

test('setting a flag to the value that it has calls no listener', () => {
  const told: unknown[] = [];
  const { set } = useScreenProtectionStore.getState();
  set('a', true);
  useScreenProtectionStore.subscribe(({ chats }) => told.push(chats));
  set('a', true);
  // `b` never had a flag, so there is nothing to remove.
  set('b', false);
  set('a', false);
  expect(told).toEqual([{}]);
});
