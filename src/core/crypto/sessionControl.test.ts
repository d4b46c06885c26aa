/*
 * Fixes the exact text of the reset message and checks that similar texts are treated as ordinary
 * ones.
 */
import { expect, test } from 'vitest';
import { parseControlPlaintext, sessionResetPlaintext } from './sessionControl';

test('only the exact text that devices send counts as a control message', () => {
  expect(sessionResetPlaintext()).toBe('{"t":"_halu.session","op":"reset"}');
  expect(parseControlPlaintext('{"t":"_halu.session","op":"reset"}')).toBe('reset');
  // For a repeated "t", JSON.parse keeps the last value, so that text passes the prefix check but
  // not the comparison.
  for (const text of [
    'see {"t":"_halu.session","op":"reset"}',
    '{ "t":"_halu.session","op":"reset"}',
    '{"op":"reset","t":"_halu.session"}',
    '{"t":"_halu.session","op":"else"}',
    '{"t":"_halu.session","op":"reset","t":"text"}',
    '{"t":"_halu.session"',
  ])
    expect(parseControlPlaintext(text)).toBeNull();
});
