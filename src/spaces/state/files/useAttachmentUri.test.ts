// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { SpacesError } from '../../backend/refusals';
import { DownloadBrokenOffError, decryptedUri } from './attachmentFiles';
import { useAttachmentUri } from './useAttachmentUri';

// Replaces only decryptedUri. The error class stays real, because the hook recognizes it with
// instanceof.
vi.mock('./attachmentFiles', async (original) => ({
  ...(await original<object>()),
  decryptedUri: vi.fn(),
}));

vi.useFakeTimers();

test.each([
  [new DownloadBrokenOffError(), 'blob:photo'],
  // A retry would download the file again and fail again.
  [new SpacesError('This file could not be decrypted.'), null],
])(
  'ten seconds after the error "%s", a photo on the screen has the address %s',
  async (failure, uri) => {
    // The second call would succeed in both cases, so a null address at the end shows that the
    // hook did not try again.
    vi.mocked(decryptedUri).mockRejectedValueOnce(failure).mockResolvedValue('blob:photo');
    const attachment = { url: 'https://halu.test/a', name: 'a', enc: { key: 'k', nonce: 'n' } };
    const { result } = renderHook(() => useAttachmentUri(attachment));
    // Advancing by zero lets the rejected promise reach the hook's state.
    await act(() => vi.advanceTimersByTimeAsync(0));
    expect(result.current).toMatchObject({ uri: null, error: failure.message });
    // This is exactly the hook's retry delay, so a planned retry runs now.
    await act(() => vi.advanceTimersByTimeAsync(10_000));
    expect(result.current.uri).toBe(uri);
  },
);
