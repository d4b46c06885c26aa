// @vitest-environment jsdom
import { Share } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { copyText } from '@/platform/system/clipboard';
import { showDialog } from '@/platform/system/dialogs';
import { shareLink } from './shareLink';

vi.mock('@/platform/system/clipboard', () => ({ copyText: vi.fn() }));
vi.mock('@/platform/system/dialogs', () => ({ showDialog: vi.fn() }));

// The module mocks are created once and serve both tests. Without this, the copy made in the first
// test would still be on record and break the second test's `not.toHaveBeenCalled`.
beforeEach(() => vi.clearAllMocks());

test('a link that cannot be shared is copied, and a dialog shows that', async () => {
  vi.spyOn(Share, 'share').mockRejectedValue(new Error('not supported'));
  await shareLink('https://halu.app/g/1', 'Join us');
  expect(Share.share).toHaveBeenCalledWith({
    message: 'Join us\nhttps://halu.app/g/1',
    title: 'Join us',
  });
  expect(copyText).toHaveBeenCalledWith('https://halu.app/g/1');
  expect(showDialog).toHaveBeenCalledWith(
    expect.objectContaining({ title: 'Link copied', message: 'https://halu.app/g/1' }),
  );
});

test('closing the share sheet does not copy the link', async () => {
  // `shareText` recognises a closed sheet by the error's name alone, so the message here does not
  // matter. With another name, the link would be copied.
  const closed = Object.assign(new Error('cancelled'), { name: 'AbortError' });
  vi.spyOn(Share, 'share').mockRejectedValue(closed);
  await shareLink('https://halu.app/g/1', 'Join us');
  expect(copyText).not.toHaveBeenCalled();
});
