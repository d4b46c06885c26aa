// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { Sheet } from './Sheet';
import { useBackKey } from './useBackKey';

const [onBack, onClose, onSearchEnd] = [vi.fn(), vi.fn(), vi.fn()];

function Screen({ hasSheet }: { hasSheet: boolean }) {
  useBackKey(onBack);
  return (
    <Sheet visible={hasSheet} onClose={onClose}>
      {null}
    </Sheet>
  );
}

function Search() {
  useBackKey(onSearchEnd);
  return null;
}

test('Escape first closes the open sheet, and then leaves the screen behind it', () => {
  const { rerender } = render(<Screen hasSheet />);
  // The Escape handler listens on the window, so a key event on the body is enough to reach it.
  fireEvent.keyUp(document.body, { key: 'Escape' });
  expect(onClose).toHaveBeenCalledOnce();
  expect(onBack).not.toHaveBeenCalled();

  // Once no window handler is waiting, Escape falls through to the handler of the screen.
  rerender(<Screen hasSheet={false} />);
  fireEvent.keyUp(document.body, { key: 'Escape' });
  expect(onBack).toHaveBeenCalledOnce();

  // Mounted after `Screen`, `Search` is the last entry among the screen handlers and takes this
  // Escape, so `onBack` stays at its one call.
  const search = render(<Search />);
  fireEvent.keyUp(document.body, { key: 'Escape' });
  search.unmount();
  expect(onSearchEnd).toHaveBeenCalledOnce();
  expect(onBack).toHaveBeenCalledOnce();
});

function Opener() {
  const [hasSheet, setHasSheet] = useState(false);
  return (
    <button type="button" onClick={() => setHasSheet(true)}>
      <Screen hasSheet={hasSheet} />
    </button>
  );
}

test('Escape closes a sheet even if it is pressed immediately after the sheet opened', async () => {
  const { getByRole } = render(<Opener />);
  // Otherwise the testing library waits until all effects have run.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false);
  getByRole('button').click();
  // React renders an update from a click in a microtask. One turn of that queue is enough for a
  // layout effect to have run, and the key press follows at once.
  await Promise.resolve();
  document.body.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape', bubbles: true }));
  expect(onClose).toHaveBeenCalledOnce();
});
