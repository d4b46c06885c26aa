// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useSpacesStore } from '../state/spacesStore';
import { Communities } from './Communities';
import { DISCOVER_CATEGORIES } from './discoverCategories';
import { InviteCard } from './InviteCard';

vi.mock('expo-router', () => ({ router: {}, useNavigation: () => ({}) }));

const NO_CONNECTION = 'No connection. Check your internet and try again.';

test('while offline, an invite is not reported as invalid, and the list of communities not as empty', async () => {
  vi.useFakeTimers();
  const offline = vi.fn().mockRejectedValue(new TypeError('Network request failed'));
  // `Object()` returns `any`, so a backend with just these two methods passes type checking.
  const backend = Object({ previewInvite: offline, listDiscoverable: offline });
  useSpacesStore.setState({ backend, ready: true });
  render(
    <>
      <InviteCard givenCode="pQwRnvX" />
      <Communities search="" category={DISCOVER_CATEGORIES[0]} />
    </>,
  );
  // Advancing by zero lets the rejected promises settle, so both components show their failure.
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(screen.getAllByText(NO_CONNECTION)).toHaveLength(2);

  // Both methods share one mock, but the invite card doesn't ask again after an error. Its message
  // is the one that remains once the list has loaded again.
  backend.listDiscoverable.mockResolvedValue([]);
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(screen.getAllByText(NO_CONNECTION)).toHaveLength(1);
  expect(screen.getByText('No communities yet')).toBeDefined();
});
