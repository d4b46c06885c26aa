// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { MessageMedia } from '@/core/storage/messageRecord';
import { getDecryptedUri } from './extensionMedia';
import { useDecryptedUri } from './useDecryptedUri';

vi.mock('./extensionMedia');

test('a view shows the file of its current attachment, even if an earlier one loads later', async () => {
  // Three downloads that the test settles by hand: the first attachment, the second, and the
  // second again after a retry.
  const answers = [1, 2, 3].map(() => Promise.withResolvers<string>());
  for (const { promise } of answers) vi.mocked(getDecryptedUri).mockReturnValueOnce(promise);
  const [late, failing, again] = answers;
  const media = (mediaId: string) => ({ mediaId }) as MessageMedia;
  const { result, rerender } = renderHook(useDecryptedUri, { initialProps: media('first') });

  rerender(media('second'));
  // The view has already moved on, so the cleanup of the first effect has cleared `isWanted` and
  // this address is dropped.
  await act(async () => late?.resolve('first file'));
  expect(result.current.uri).toBeUndefined();
  await act(async () => failing?.reject(new Error('No room left')));
  expect(result.current.error).toBe('No room left');
  await act(async () => result.current.retry());
  // The retry runs the effect again, which clears the error before the new download has ended.
  expect(result.current.error).toBeUndefined();
  await act(async () => again?.resolve('second file'));
  expect(result.current.uri).toBe('second file');
});
