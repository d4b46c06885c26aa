import { expect, test } from 'vitest';
import { friendlyError } from './backend';

test('people read what went wrong, not what the program calls it', () => {
  const noConnection = 'No connection. Check your internet and try again.';
  for (const message of [
    'TypeError: NETWORK REQUEST FAILED',
    'fetch failed',
    'Failed to fetch',
    'NetworkError when attempting to fetch resource.',
    'Load failed',
    'Failed to send a request to the Edge Function',
    'Loading module /login.js failed.',
  ])
    expect(friendlyError({ message })).toBe(noConnection);
  expect(friendlyError(new Error('Upload failed'))).toBe('Upload failed');
  expect(friendlyError({ message: 'Error code 13: database or disk is full' })).toBe(
    'This device is full. Free up some space and try again.',
  );
  const broken = { message: 'SQLite3Error: SQLITE_IOERR: disk I/O error' };
  for (const silent of [null, 'text', {}, { message: '' }, { message: '{}' }, broken])
    expect(friendlyError(silent, 'Try again')).toBe('Try again');
});
