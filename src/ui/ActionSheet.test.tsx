// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { ActionSheet } from './ActionSheet';

test('an action sheet closes before its action runs, and has no "Cancel" row as a popover', () => {
  // Both callbacks write to this one list, so it shows their order.
  const steps: string[] = [];
  const sheet = {
    visible: true,
    options: [{ label: 'Pin', onPress: () => steps.push('pin') }],
    onClose: () => steps.push('close'),
  };
  const { rerender } = render(<ActionSheet {...sheet} />);
  fireEvent.click(screen.getByRole('button', { name: 'Pin' }));
  // The row is still there after the first close, because `visible` stays true in the props.
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  expect(steps).toEqual(['close', 'pin', 'close']);

  rerender(<ActionSheet {...sheet} anchor={{ top: 8, left: 8, width: 260 }} />);
  // `queryByRole` returns null for a missing element, where `getByRole` would throw.
  expect(screen.queryByRole('button', { name: 'Cancel' })).toBeNull();
});
