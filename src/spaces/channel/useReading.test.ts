// @vitest-environment jsdom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { seed } from '../backend/local/demo/seed';
import { createLocalSpacesBackend } from '../backend/local/localSpacesBackend';
import { useSpacesStore } from '../state/spacesStore';
import { spaceUserOf } from '../state/startSpaces';
import { useReading } from './useReading';

/**
 * Hoisted, because vi.mock is moved above the imports and its factory uses this object.
 */
const screen = vi.hoisted(() => ({ isInFront: false }));
vi.mock('expo-router', () => ({ useIsFocused: () => screen.isInFront }));
const store = useSpacesStore.getState;

test('a channel is only marked as read while it is visible, and can be marked as unread again', async () => {
  const backend = createLocalSpacesBackend({ load: async (id) => seed(id), save() {} });
  await store().init(spaceUserOf({ id: 'me', email: 'asha@halu.test' }), () => backend);
  onTestFinished(() => {
    cleanup();
    store().teardown();
  });
  const channels = Object.values(store().data).flatMap(({ channels }) => channels);
  const general = channels.find(({ name }) => name === 'general') ?? expect.unreachable();
  // Loaded by the test, because the hook itself doesn't load while the screen isn't in front.
  await store().loadMessages(general.id);
  const ids = store().messages[general.id]?.items.map(({ id }) => id) ?? [];
  const readUpTo = () => store().readStates[general.id]?.lastReadMessageId;

  const first = renderHook(() => useReading(general));
  // Nothing is acknowledged yet, so the last two messages are still unread.
  expect(readUpTo()).toBe(ids.at(-3));
  screen.isInFront = true;
  first.rerender();
  await waitFor(() => expect(readUpTo()).toBe(ids.at(-1)));

  // Marking the second message as unread moves the read state back to the first. The marker was
  // computed before and stays at the second to last message. Nothing is acknowledged again, as
  // neither the visibility nor the newest message has changed.
  act(() => store().markUnread(general.id, ids[1] ?? ''));
  expect([readUpTo(), first.result.current.firstUnreadId]).toEqual([ids[0], ids.at(-2)]);
  first.unmount();
  // A new mount computes its marker from the moved read state.
  expect(renderHook(() => useReading(general)).result.current.firstUnreadId).toBe(ids[1]);
});
