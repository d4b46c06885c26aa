// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react';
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

test('Escape leaves the sheet in front first, then what lies behind it', () => {
  const { rerender } = render(<Screen hasSheet />);
  fireEvent.keyUp(document.body, { key: 'Escape' });
  expect(onClose).toHaveBeenCalledOnce();
  expect(onBack).not.toHaveBeenCalled();

  rerender(<Screen hasSheet={false} />);
  fireEvent.keyUp(document.body, { key: 'Escape' });
  expect(onBack).toHaveBeenCalledOnce();

  const search = render(<Search />);
  fireEvent.keyUp(document.body, { key: 'Escape' });
  search.unmount();
  expect(onSearchEnd).toHaveBeenCalledOnce();
  expect(onBack).toHaveBeenCalledOnce();
});
