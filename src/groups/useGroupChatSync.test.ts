// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { DEFAULT_GROUP_SETTINGS, type GroupSettings } from './groupSettings';
import { useGroupChatSync } from './useGroupChatSync';

/**
 * Holds the callback of each followed group, so that the test can send settings and see which
 * groups are still followed. Vitest moves `vi.mock` above the imports, so the map has to be
 * hoisted, too.
 */
const followed = vi.hoisted(() => new Map<string, (settings: GroupSettings | null) => void>());
vi.mock('./groupSync', () => ({
  followGroup(id: string, onSettings: (settings: GroupSettings | null) => void) {
    followed.set(id, onSettings);
    return () => followed.delete(id);
  },
}));

test('members may write unless the group is deleted or only admins may write', () => {
  const { result, rerender, unmount } = renderHook(
    ({ id, enabled }) => useGroupChatSync(id, enabled),
    { initialProps: { id: 'hikers', enabled: true } },
  );
  // `act` lets React apply the new settings before the next expectation reads `result.current`.
  const load = (changes: Partial<GroupSettings>) =>
    act(() => followed.get('hikers')?.({ ...DEFAULT_GROUP_SETTINGS, ...changes }));
  // Until settings arrive, writing is allowed. The role stays null because no chat is in the
  // store, and the hook then applies the rules for a plain member.
  expect(result.current).toEqual({ settings: null, role: null, canSend: true });
  load({ onlyAdminsSend: true });
  expect(result.current.canSend).toBe(false);
  load({});
  expect(result.current.canSend).toBe(true);
  load({ deletedAt: '2026-12-26T10:00:00Z' });
  expect(result.current.canSend).toBe(false);

  // Another id ends the old subscription and clears its settings, so the deletion of "hikers"
  // doesn't block "family".
  rerender({ id: 'family', enabled: true });
  expect(result.current).toMatchObject({ settings: null, canSend: true });
  expect([...followed.keys()]).toEqual(['family']);
  rerender({ id: 'family', enabled: false });
  expect(followed.size).toBe(0);
  unmount();
});
