// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { useAuthStore } from '@/core/auth/authStore';
import type { MessageMedia } from '@/core/storage/messageRecord';
import { getDecryptedUri } from '@/media/extensionMedia';
import { messageWith } from '@/messages/message.fixture';
import { confirmAction, notify } from '@/ui/dialogs';
import { StickerContent } from './StickerContent';
import { stickerService } from './stickerService';

// Vitest moves these calls above the imports. Without a factory, the functions of both modules
// become mocks that return undefined until a test sets a result.
vi.mock('@/ui/dialogs');
vi.mock('@/media/extensionMedia');

const media = { mediaId: 'a' } as MessageMedia;
/**
 * Fails if there is more than one button, which is why the first test cleans up between its two
 * stickers.
 */
const sticker = () => screen.getByRole('button');
const bundled = (id: string) =>
  messageWith({
    messageType: 'sticker',
    content: '🥭 Sticker',
    ext: { t: 'sticker', ref: { pack: 'halu-faces', id }, emoji: '🥭' },
  });

beforeEach(() => {
  // A tap does nothing without a session, so a person is signed in before each test.
  useAuthStore.setState({ user: { id: 'asha' }, deviceId: 'phone' } as never);
  vi.clearAllMocks();
});

test("a sticker that this version doesn't have is shown as its emoji, and can't be saved", () => {
  render(<StickerContent message={bundled('grin')} />);
  expect(sticker().textContent).toBe('');
  fireEvent.click(sticker());
  // The sticker in the pack offers to become a favourite. The count is still one after the tap on
  // the unknown sticker, so that one opened no dialog.
  expect(confirmAction).toHaveBeenCalledOnce();
  cleanup();

  render(<StickerContent message={bundled('juggling')} />);
  expect(sticker().textContent).toBe('🥭');
  fireEvent.click(sticker());
  expect(confirmAction).toHaveBeenCalledOnce();
});

test('a sticker that could not be loaded is loaded again by a tap, and can then be saved', async () => {
  // The first load fails and each later one succeeds, so only a retry can show the picture.
  vi.mocked(getDecryptedUri).mockRejectedValueOnce(new Error('Gone')).mockResolvedValue('a.webp');
  const save = vi.spyOn(stickerService, 'saveReceived').mockResolvedValue(null);
  // It must come from another person, because own stickers aren't offered for saving.
  const message = messageWith({ messageType: 'sticker', content: 'Sticker', media, isOwn: false });
  const { container, rerender } = render(<StickerContent message={message} />);
  await screen.findByText('Tap to retry');
  // React Native's button updates its click handler a moment later, or with the next render.
  rerender(<StickerContent message={message} />);
  fireEvent.click(sticker());
  await waitFor(() => expect(container.querySelector('img')?.src).toMatch('a.webp'));

  fireEvent.click(sticker());
  // The dialog is a mock, so the test confirms by calling the handler it was given.
  vi.mocked(confirmAction).mock.lastCall?.[0].onConfirm();
  expect(save).toHaveBeenCalledWith(message);
  await expect
    .poll(() => notify)
    .toHaveBeenCalledWith('Saved', 'You’ll find it under My stickers.');
});
