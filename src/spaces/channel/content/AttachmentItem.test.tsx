// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { decryptedUri, openAttachment } from '../../state/files/attachmentFiles';
import { useSpacesStore } from '../../state/spacesStore';
import { AttachmentItem } from './AttachmentItem';

// The module is mocked, so `openAttachment` does only what the test tells it to.
vi.mock('../../state/files/attachmentFiles');

test('a document is downloaded when it is tapped, and shows that it is loading', async () => {
  useSpacesStore.setState({ backend: Object({}) });
  // Stays pending until the test resolves it, which holds the card in its loading state long
  // enough to be checked.
  const download = Promise.withResolvers<void>();
  vi.mocked(openAttachment).mockReturnValue(download.promise);
  const enc = { key: 'k', nonce: 'n' };
  const map = { id: 'a', name: 'map.pdf', mime: 'application/pdf', url: 'https://halu.test/a' };
  // `inline` is set, but a PDF is not a photo, so the card is rendered.
  render(<AttachmentItem attachment={{ ...map, enc }} inline />);
  expect(decryptedUri).not.toHaveBeenCalled();
  expect(screen.queryByLabelText('Loading…')).toBeNull();

  for (const _ of [1, 2]) fireEvent.click(screen.getByRole('button'));
  // The second tap comes while the first download is pending, and must not start another.
  expect(openAttachment).toHaveBeenCalledTimes(1);
  expect(screen.queryByLabelText('Loading…')).not.toBeNull();
  await act(async () => download.resolve());
  expect(screen.queryByLabelText('Loading…')).toBeNull();
});
