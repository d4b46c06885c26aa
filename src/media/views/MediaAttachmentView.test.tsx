// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import { mediaRepository } from '../mediaRepository';
import { openViewer } from '../viewer/openViewer';
import { bubbleSize } from './bubbleSize';
import { tagOf } from './DocumentAttachment';
import { MediaAttachmentView } from './MediaAttachmentView';

// No real download runs here. The functions of the repository become mocks, and `beforeEach` sets
// the results that the tests need.
vi.mock('../mediaRepository');
vi.mock('../viewer/openViewer', () => ({ openViewer: vi.fn() }));

/**
 * Has to equal `AUTO_DOWNLOAD_MAX_BYTES`, because the cases below test the largest size that still
 * loads by itself and one byte more.
 */
const LIMIT = 8_388_608;
const download = vi.mocked(mediaRepository.downloadDecrypted);

beforeEach(() => {
  vi.mocked(mediaRepository.findCached).mockReturnValue(null);
  // The reset also drops one-time results that a test didn't use up. Clearing the mocks alone
  // would leave them for the next test.
  download.mockReset().mockResolvedValue('blob:photo');
  useChatPrefsStore.setState({ autoDownloadPhotos: false });
});
afterEach(() => {
  cleanup();
  vi.clearAllMocks();
});

/**
 * Draws a received photo unless `props` say otherwise. It returns before the 200 ms wait of an
 * automatic download has passed.
 */
async function show(size: number, props: Partial<ComponentProps<typeof MediaAttachmentView>> = {}) {
  const media = { mediaId: 'm', mimeType: 'image/jpeg', size } as never;
  await act(async () => {
    render(<MediaAttachmentView type="image" media={media} isOwn={false} {...props} />);
  });
}

// The columns are the size, the props, the setting and the expected number of downloads. In the
// last case the size, the sender and the setting would all allow a download, so only the type
// prevents it.
test.each([
  ['own, small', LIMIT, { isOwn: true }, false, 1],
  ['own, large', LIMIT + 1, { isOwn: true }, false, 0],
  ['received', 1, {}, false, 0],
  ['received, wanted', LIMIT, {}, true, 1],
  ['received, wanted, large', LIMIT + 1, {}, true, 0],
  ['a video', 1, { type: 'video', isOwn: true }, true, 0],
] as const)(
  'the automatic download depends on the size, the sender and the setting: %s',
  async (_, size, props, autoDownloadPhotos, times) => {
    // Has to come before the drawing, because the wait for the download starts in an effect.
    vi.useFakeTimers();
    useChatPrefsStore.setState({ autoDownloadPhotos });
    await show(size, props);
    await act(() => vi.runAllTimersAsync());
    // Comes before the expectation, so that a failed case doesn't leave fake timers to the next
    // one.
    vi.useRealTimers();
    expect(download).toHaveBeenCalledTimes(times);
  },
);

test('a photo that could not be downloaded is downloaded again by a tap, and then opens', async () => {
  // Only the first download fails. The second gets the result from `beforeEach`.
  download.mockRejectedValueOnce(new Error('gone'));
  // 2,500,000 bytes divided by 1024 twice is 2.38, which is shown as 2.4 MB.
  await show(2_500_000, { viewerName: 'Asha', caption: 'the sea' });
  expect(screen.getByText('2.4 MB')).toBeDefined();
  const photo = screen.getByRole('button', { name: 'Open photo' });
  await act(async () => fireEvent.click(photo));
  expect(screen.getByText('Tap to retry')).toBeDefined();
  expect(openViewer).not.toHaveBeenCalled();

  await act(async () => fireEvent.click(photo));
  expect(openViewer).toHaveBeenCalledWith(
    expect.objectContaining({ uri: 'blob:photo', type: 'image', name: 'Asha', caption: 'the sea' }),
  );
});

test('a photo that was removed from the cache after it was shown is downloaded again, and then opens', async () => {
  // The first drawing uses up this one address, so the lookup during the tap finds null.
  vi.mocked(mediaRepository.findCached).mockReturnValueOnce('blob:cleared');
  await show(1);
  await act(async () => fireEvent.click(screen.getByRole('button')));
  expect(openViewer).toHaveBeenCalledWith(expect.objectContaining({ uri: 'blob:photo' }));
});

test('a photo that finishes loading after the chat was closed does not open', async () => {
  // The test keeps `resolve`, so that it can remove the view between the tap and the end of the
  // download.
  const { promise, resolve } = Promise.withResolvers<string>();
  download.mockReturnValueOnce(promise);
  await show(1);
  fireEvent.click(screen.getByRole('button'));
  cleanup();
  await act(async () => resolve('blob:photo'));
  expect(openViewer).not.toHaveBeenCalled();
});

// In the third case the height of 1200 is limited to 300, which makes the width 60, and the
// minimum raises it to 120. The last case has no height and gets the default size.
test.each([
  [4000, 3000, 240, 180],
  [3000, 4000, 225, 300],
  [1000, 5000, 120, 300],
  [5000, 500, 240, 72],
  [4000, undefined, 240, 180],
])('a photo of %s by %s pixels is shown with %s by %s', (width, height, ...shown) => {
  expect(Object.values(bubbleSize(width, height))).toEqual(shown);
});

// Only the text after the last dot counts, and it is cut to five letters.
test.each([
  ['report.final.pdf', 'PDF'],
  ['data.backup', 'BACKU'],
  ['notes', ''],
  ['notes.', ''],
])('the icon of %s shows "%s"', (name, tag) => {
  expect(tagOf(name)).toBe(tag);
});
