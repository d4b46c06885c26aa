import { AuthRetryableFetchError, StorageApiError } from '@supabase/supabase-js';
import { expect, test } from 'vitest';
import { friendlyError } from './backend';

test('technical errors are replaced by texts that people understand', () => {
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
  const full = 'Error code 13: database or disk is full';
  const notOpened = [full, 'disk I/O error'].map((reason) => ({
    message: '[DatabaseService] not opened',
    cause: new Error(reason),
  }));
  const noQuota = new DOMException('No more space', 'QuotaExceededError');
  const noSpace = 'write failed: ENOSPC (No space left on device)';
  for (const error of [
    { message: full },
    { message: noSpace },
    { message: String(noQuota) },
    noQuota,
    ...notOpened,
  ])
    expect(friendlyError(error)).toBe('This device is full. Free up some space and try again.');
  for (const silent of [
    null,
    'text',
    {},
    { message: '' },
    { message: '{}' },
    { message: 'SQLite3Error: SQLITE_IOERR: disk I/O error' },
    { message: '<!DOCTYPE html><title>halu.test | 522: Connection timed out</title>' },
    { message: 'HTTP 522 error' },
    new AuthRetryableFetchError('Bad Gateway', 502),
    new StorageApiError('Internal Server Error', 500, 'InternalError'),
    { message: 'Edge Function returned a non-2xx status code' },
    { message: 'canceling statement due to statement timeout', code: '57014' },
    { message: 'Timed out acquiring connection from connection pool.', code: 'PGRST003' },
    { message: 'permission denied for table messages', code: '42501' },
  ])
    expect(friendlyError(silent, 'Try again')).toBe('Try again');
  for (const code of [undefined, 'P0001', '53400', 'PT429', '42501', 'EPERM', 'user_banned'])
    expect(friendlyError({ message: 'Too late.', code })).toBe('Too late.');
});
