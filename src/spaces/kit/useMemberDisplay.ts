/*
 * Gives the name and colour under which a user appears in a space. The result is compared
 * shallowly, so an equal display causes no new render, and roleInk then adapts its colour to the
 * theme.
 */
import { useShallow } from 'zustand/react/shallow';
import { dataOf, type MemberDisplay, memberDisplay, useUnknownName } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { roleInk, useS } from './tokens';

export function useMemberDisplay(
  spaceId: string | null | undefined,
  userId: string | null | undefined,
): MemberDisplay {
  const unknown = useUnknownName();
  const S = useS();
  const display = useSpacesStore(
    useShallow((state) => memberDisplay(userId, dataOf(state, spaceId), state.users, unknown)),
  );
  return { ...display, color: roleInk(S, display.color) };
}
