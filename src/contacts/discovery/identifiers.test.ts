/*
 * Pins down how written phone numbers and email addresses become the one form that is hashed. Two
 * spellings that differ here would never match the same person.
 */
import { expect, test } from 'vitest';
import { normalizeEmail, normalizePhone } from './identifiers';

test.each([
  '98765 43210',
  '098765-43210',
  '919876543210',
  '0091 98765 43210',
  '+91 0 98765 43210',
  '98765 43210 EXT. 12',
  '98765 43210 x12',
  '98765 43210, 2',
])('%s is normalised to the same number', (written) => {
  expect(normalizePhone(written)).toBe('+919876543210');
});

// The zero after +39 stays, because that code isn't in the table of countries. "9198765432"
// already has ten digits, so its 91 is not taken for a calling code. Sixteen digits after "00" are
// one too many.
test.each([
  ['+1 (415) 555-0100', '+14155550100'],
  ['(+65) 9123 4567', '+6591234567'],
  ['\u202a+65\u00a09123\u00a04567\u202c', '+6591234567'],
  ['+44 (0)20 7946 0958', '+442079460958'],
  ['+971 050 123 4567', '+971501234567'],
  ['+39 06 6982 1234', '+390669821234'],
  ['9198765432', '+919198765432'],
  ['1 415 555 0100', null],
  ['+91 98765 4321', null],
  ['+0123456789', null],
  [`00${'4'.repeat(16)}`, null],
  ['#98765 43210', null],
  ['Call 98765 43210', null],
  ['+', null],
])('%s is normalised to %s', (written, number) => {
  expect(normalizePhone(written)).toBe(number);
});

test('a number without a calling code is read in the format of the given country', () => {
  expect(normalizePhone('1 415 555 0100', 'US')).toBe('+14155550100');
});

test('email addresses are normalised, and need one @ and a dot inside the host', () => {
  expect(normalizeEmail(' Asha@Halu.TEST\n')).toBe('asha@halu.test');
  // The last address has 255 characters, one above the limit.
  for (const text of ['asha', 'a@b@c.d', 'a b@c.d', 'a@.test', 'a@test.', `${'a'.repeat(251)}@b.c`])
    expect(normalizeEmail(text), text).toBeNull();
});
