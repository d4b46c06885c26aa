// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { expect, test, vi } from 'vitest';
import { useCallHold } from '@/platform/media/callHold';
import { UpdateBanner } from './UpdateBanner';
import { useUpdateStore } from './updateStore';

// The banner starts the updates when it mounts. A check for newer code never settles here, so its
// result can't replace the phase that the test sets.
vi.mock('@/platform/system/codeUpdates', () => ({
  codeUpdates: { fetchNewer: () => new Promise(() => {}) },
}));

test('an update that becomes ready during a call is offered after the call', () => {
  render(
    <SafeAreaInsetsContext value={{ top: 0, bottom: 0, left: 0, right: 0 }}>
      <UpdateBanner />
    </SafeAreaInsetsContext>,
  );
  const install = () => screen.queryByRole('button', { name: 'Install now' });
  act(() => {
    // Both changes share one `act`, so the banner is never drawn as ready without the call.
    useCallHold.setState({ speaker: true });
    useUpdateStore.setState({ phase: 'ready' });
  });
  expect(install()).toBeNull();
  act(() => useCallHold.setState({ speaker: false }));
  expect(install()).not.toBeNull();
});
