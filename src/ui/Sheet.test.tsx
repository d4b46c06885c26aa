// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Sheet } from './Sheet';
import { SheetRow } from './SheetRow';

test('a sheet focuses its first row, and Escape or a click outside calls `onClose`', async () => {
  // Only `Date` is faked, so the timers that `waitFor` needs still run, while the time stands
  // still until the test advances it.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const [onClose, onReply] = [vi.fn(), vi.fn()];
  render(
    <Sheet visible onClose={onClose} title="Message">
      <SheetRow icon="reply" label="Reply" onPress={onReply} />
    </Sheet>,
  );
  const reply = screen.getByRole('button', { name: 'Reply' });
  await waitFor(() => expect(document.activeElement).toBe(reply));
  fireEvent.click(reply);
  expect(onReply).toHaveBeenCalledOnce();
  expect(onClose).not.toHaveBeenCalled();

  // `onClose` is a mock and `visible` stays true, so the sheet is still there after Escape for the
  // clicks below.
  fireEvent.keyUp(document, { key: 'Escape' });
  expect(onClose).toHaveBeenCalledOnce();
  // The second click of the double click that opened the sheet.
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(onClose).toHaveBeenCalledOnce();
  // A second later, the same click is no longer taken for part of the double click.
  vi.advanceTimersByTime(1000);
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(onClose).toHaveBeenCalledTimes(2);
});
