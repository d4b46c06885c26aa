// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { copyText } from '@/platform/system/clipboard';
import { useSpacesStore } from '../state/spacesStore';
import { spaceUserOf } from '../state/startSpaces';
import { ProfilePopout } from './ProfilePopout';

// An empty router is enough, because no test here presses an item that navigates.
vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@/platform/system/clipboard', () => ({ copyText: vi.fn() }));

/**
 * getByRole throws unless exactly one element matches, so each press also checks that its target
 * is there.
 */
const press = (name: string, role = 'button') => fireEvent.click(screen.getByRole(role, { name }));

/**
 * The store is shared by the tests, so the toasts are emptied to keep earlier messages out of the
 * next count.
 */
function open() {
  useSpacesStore.setState({ me: spaceUserOf({ id: 'me', email: 'asha@halu.test' }), toasts: [] });
  render(<ProfilePopout visible onClose={() => {}} />);
}

test('a custom status is kept when the online status changes, until it is cleared', () => {
  open();
  press('Set a custom status');
  fireEvent.change(screen.getByLabelText('What are you up to?'), { target: { value: 'Walking' } });
  press('Save');
  press('Change status, Online');
  press('Invisible', 'radio');
  expect(screen.getByRole('button', { name: /^Change status/ }).textContent).toBe('Invisible');
  // Choosing a status passes no text to setMyStatus, and that must not erase the custom one.
  expect(screen.queryByText('Walking')).not.toBeNull();

  press('Edit custom status');
  press('Clear');
  expect(screen.queryByText('Walking')).toBeNull();
});

test('"copied" is only shown if copying worked', async () => {
  open();
  // Only the first copy fails. The second gets the plain mock, which returns undefined and counts
  // as a success.
  vi.mocked(copyText).mockRejectedValueOnce(new Error('Not allowed'));
  press('Copy user ID');
  press('Copy user ID');
  const said = () => useSpacesStore.getState().toasts.map(({ text }) => text);
  await waitFor(() => expect(said()).toEqual(['Couldn’t copy', 'User ID copied']));
});
