// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { confirmAction, notify } from '@/ui/dialogs';
import { StickerPicker } from './StickerPicker';
import { stickerService } from './stickerService';
import { type StickerItem, useStickerStore } from './stickerStore';

// Both dialog functions become mocks that record their calls, so nothing opens on screen and a
// test answers a question by calling its onConfirm.
vi.mock('@/ui/dialogs');
// Finding this fixed text proves that the search tab is showing, without any real search.
vi.mock('../gifs/GifPicker', () => ({ GifPicker: () => 'search for stickers' }));

/**
 * These values match the "grin" entry of the pack, so the item that the grid passes to onSend
 * equals this one.
 */
const grin: StickerItem = { kind: 'bundled', pack: 'halu-faces', id: 'grin', emoji: '😀' };
const own: StickerItem = { kind: 'custom', id: 'own', emoji: '🐘' };
const onSend = vi.fn();
const sticker = (emoji: string) => screen.getByRole('button', { name: `Sticker ${emoji}` });
const tab = () => screen.getByRole('tab', { selected: true }).ariaLabel;

// The store is one object for the whole module, so stickers of one test would otherwise decide
// which tab the next one opens with.
beforeEach(() => useStickerStore.setState({ accounts: {} }));

const picker = (changes = {}) => (
  <StickerPicker userId="asha" isDemo={false} onSend={onSend} onSendKlipy={onSend} {...changes} />
);

test('the picker opens with recent stickers, or else with the search if there is one', () => {
  render(picker());
  expect(screen.getByText('search for stickers')).toBeTruthy();
  // The starting tab is chosen on mount, so each case needs a fresh picker.
  cleanup();
  render(picker({ onSendKlipy: undefined }));
  expect(tab()).toBe('Recent');
  cleanup();
  useStickerStore.getState().addRecent('asha', grin);
  render(picker());
  expect(tab()).toBe('Recent');
});

test('a tap sends a sticker, and a failure is reported', async () => {
  render(picker());
  fireEvent.click(screen.getByRole('tab', { name: 'Halu Faces' }));
  onSend.mockRejectedValueOnce(new Error('Not signed in'));
  fireEvent.click(sticker('😀'));
  expect(onSend).toHaveBeenCalledWith(grin);
  // The rejection is handled after the click has returned, so the test has to poll for the
  // message.
  await expect
    .poll(() => vi.mocked(notify).mock.calls)
    .toContainEqual(['Sticker not sent', 'Not signed in']);
});

test('a long press asks about favourites, and for the person’s own sticker also whether to delete it', () => {
  const remove = vi.spyOn(stickerService, 'removeCustom').mockResolvedValue();
  // With recent stickers present, the picker opens on a tab that shows both.
  for (const item of [grin, own]) useStickerStore.getState().addRecent('asha', item);
  render(picker());
  const questions = () => vi.mocked(confirmAction).mock.calls.map(([question]) => question);

  fireEvent.contextMenu(sticker('😀'));
  expect(questions()).toHaveLength(1);
  questions()[0]?.onConfirm();
  expect(useStickerStore.getState().forUser('asha').favourites).toEqual([grin]);
  fireEvent.contextMenu(sticker('🐘'));
  // The calls add up: "Add" for the first sticker, then "Add" and "Delete" for the second, which
  // puts the deletion at index 2.
  expect(questions().map(({ confirmLabel }) => confirmLabel)).toEqual(['Add', 'Add', 'Delete']);
  questions()[2]?.onConfirm();
  expect(remove).toHaveBeenCalledWith(own);
});
