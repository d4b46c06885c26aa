/*
 * Tests the rules for bot commands, usernames and addresses as plain functions, without a backend.
 * Commands are covered both as typed lines, where a mistake is reported, and as stored values,
 * where it is skipped.
 */
import { expect, test } from 'vitest';
import {
  isValidMiniAppUrl,
  matchCommands,
  parseBotCommands,
  parseCommandLines,
  toCommandLines,
  validateBotUsername,
} from './botRules';

/**
 * The names are valid and distinct, so only their number can affect a result.
 */
const many = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ command: `c${i}`, description: '' }));

test('typed commands are parsed with every separator, and stay the same when they are edited', () => {
  const commands = [
    { command: 'start', description: 'Say hello - now' },
    { command: 'help', description: 'x' },
    { command: 'stop', description: '' },
  ];
  const read = { commands, error: null };
  // Only the first separator splits a line, so ` - now` stays in the description. The blank line
  // is skipped, and `/Help` loses its slash and capital.
  expect(parseCommandLines(' start — Say hello - now\r\n\n/Help:x\nstop')).toEqual(read);
  expect(parseCommandLines(toCommandLines(commands))).toEqual(read);
});

test.each([
  ['two words', "Can't read “two words”. Use: command - description"],
  ['start\nSTART', '/start is listed twice'],
  [toCommandLines(many(51)), 'At most 50 commands'],
])('invalid command lines return an error that names the mistake (%#)', (text, error) => {
  expect(parseCommandLines(text).error).toBe(error);
});

test('only the first 50 stored commands are read, without invalid and repeated ones', () => {
  // The cut to 50 comes before the checks. It keeps these three entries and `c0` to `c46`. The
  // first two are invalid and the second `c0` is a repeat, which leaves 47.
  const stored = [null, { command: 'Loud' }, { command: 'c0', description: 7 }, ...many(60)];
  expect(parseBotCommands(stored)).toEqual(many(47));
  expect(parseBotCommands({})).toEqual([]);
});

test.each([
  ['/', 8],
  ['/C1', 3],
  ['/c1 ', 0],
  ['c1', 0],
])('"%s" suggests %i of twelve commands', (text, count) => {
  // `/C1` matches `c1`, `c10` and `c11`. A lone slash matches all twelve, cut to 8, and a space
  // after the word ends the suggestions.
  expect(matchCommands(text, many(12))).toHaveLength(count);
});

test('bot usernames must end in "bot", and mini app addresses need https and a plain host', () => {
  expect(['weather_bot', 'weather', 'wb'].map(validateBotUsername)).toEqual([
    null,
    expect.stringContaining('must end in'),
    expect.stringContaining('3–30'),
  ]);
  expect(isValidMiniAppUrl('https://app.example.com:8443/a?b=c')).toBe(true);
  const wrong = [
    'http://a.com',
    'https://A.com',
    'https://a.com:1',
    'https://me@a.com',
    'https://a.com/ x',
  ];
  // The long address has 14 + 499 = 513 characters, one more than the limit of 512.
  expect([...wrong, `https://a.com/${'x'.repeat(499)}`].filter(isValidMiniAppUrl)).toEqual([]);
});
