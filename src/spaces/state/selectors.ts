import { useEffect, useReducer } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { serverNow } from '@/core/serverClock';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { useT } from '@/i18n/translate';
import { useNow } from '@/ui/useNow';
import { isThread, type SpaceChannel } from '../model/channel';
import { type ChannelTreeSection, channelTree } from '../model/channelTree';
import {
  computeBasePermissions,
  computeChannelPermissions,
  displayRole,
  isTimedOut,
  type PermContext,
  roleColorHex,
} from '../model/permissionRules';
import { NONE, type PermissionBits } from '../model/permissions';
import type { OwnStatus, Space, SpaceMember, SpaceRole, SpaceUser } from '../model/space';
import { type UnreadSummary, unreadSummary } from '../model/unread';
import type { VoiceState } from '../model/voice';
import { useSpacesPrefs } from './spacesPrefs';
import { myVoiceState, NO_DATA, type SpaceData, type SpacesState } from './spacesState';
import { useSpacesStore } from './spacesStore';

// How screens read the store. Each hook renders its component again only when its own result
// changes.

/** Missing while a screen still waits for the id. The result is then empty. */
type Id = string | null | undefined;

export const dataOf = ({ data }: SpacesState, spaceId: Id): SpaceData =>
  data[spaceId ?? ''] ?? NO_DATA;

export const useSpace = (spaceId: Id): Space | undefined =>
  useSpacesStore(({ spaces }) => spaces[spaceId ?? '']);

/** Changes with every message in the space, so don't use it in the rows of a list. */
export const useSpaceData = (spaceId: Id): SpaceData =>
  useSpacesStore((state) => dataOf(state, spaceId));

export const useMyId = (): string => useSpacesStore(({ me }) => me?.id ?? '');

/** Whether the person has switched off "Show when I'm online" for all of Halu. */
export const useIsHidden = (): boolean => useSettingsStore(({ showOnline }) => !showOnline);

/** The person's status as others see it. */
export function useMyShownStatus(): OwnStatus {
  const isHidden = useIsHidden();
  const myStatus = useSpacesPrefs((prefs) => prefs.myStatus);
  return isHidden ? 'invisible' : myStatus;
}

export const useUser = (userId: Id): SpaceUser | undefined =>
  useSpacesStore(({ users }) => users[userId ?? '']);

export const useMyMember = (spaceId: Id): SpaceMember | undefined =>
  useSpacesStore((state) => myMember(state, spaceId));

export const useMember = (spaceId: Id, userId: Id): SpaceMember | undefined =>
  useSpacesStore((state) => memberOf(dataOf(state, spaceId), userId));

const myMember = (state: SpacesState, spaceId: Id) =>
  memberOf(dataOf(state, spaceId), state.me?.id);

const indexes = new WeakMap<SpaceMember[], Map<string, SpaceMember>>();

/**
 * Looks members up in an index, because every row on the screen calls this at every change of the
 * store, and a space can have thousands of members.
 */
export function memberOf(
  { members }: Pick<SpaceData, 'members'>,
  userId: Id,
): SpaceMember | undefined {
  const index = indexes.get(members) ?? new Map(members.map((member) => [member.userId, member]));
  indexes.set(members, index);
  return index.get(userId ?? '');
}

export const usePermContext = (spaceId: Id): PermContext | null =>
  useSpacesStore(useShallow((state) => contextOf(state, spaceId)));

function contextOf(state: SpacesState, spaceId: Id): PermContext | null {
  const space = state.spaces[spaceId ?? ''];
  const { roles, channels } = dataOf(state, spaceId);
  return space ? { space, roles, channels } : null;
}

export const useBasePerms = (spaceId: Id): PermissionBits =>
  useSpacesStore((state) => {
    const context = contextOf(state, spaceId);
    return context ? computeBasePermissions(myMember(state, spaceId), context) : NONE;
  });

export function useChannelPerms(spaceId: Id, channelId: Id): PermissionBits {
  // No event reports that a timeout has ended.
  useRedrawAt(useMyMember(spaceId)?.timedOutUntil);
  return useSpacesStore((state) => {
    const context = contextOf(state, spaceId);
    const channel = channelOf(state, spaceId, channelId);
    return context ? computeChannelPermissions(myMember(state, spaceId), channel, context) : NONE;
  });
}

export function useIsTimedOut(spaceId: Id, userId: Id): boolean {
  const member = useMember(spaceId, userId);
  useRedrawAt(member?.timedOutUntil);
  // Selectors run at every render. The compiler would cache a plain expression.
  return useSpacesStore(() => member !== undefined && isTimedOut(member));
}

/** Longer timers fire at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

function useRedrawAt(time: string | null | undefined): void {
  const [count, redraw] = useReducer((before: number) => before + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the server's time is known to a second only
  useEffect(() => {
    const wait = Date.parse(time ?? '') - serverNow();
    if (!(wait > 0 && wait < LONGEST_TIMER_MS)) return;
    const timer = setTimeout(redraw, wait + 10);
    return () => clearTimeout(timer);
  }, [time, count]);
}

export const useChannel = (spaceId: Id, channelId: Id): SpaceChannel | undefined =>
  useSpacesStore((state) => channelOf(state, spaceId, channelId));

export const channelOf = (
  state: SpacesState,
  spaceId: Id,
  channelId: Id,
): SpaceChannel | undefined =>
  channelId ? dataOf(state, spaceId).channels.find(({ id }) => id === channelId) : undefined;

export function useChannelTree(spaceId: Id): ChannelTreeSection[] {
  const context = usePermContext(spaceId);
  const member = useMyMember(spaceId);
  return context ? channelTree(member, context) : [];
}

/** Latest activity first. */
export const useThreads = (spaceId: Id, channelId: Id): SpaceChannel[] =>
  useSpacesStore(
    useShallow((state) =>
      dataOf(state, spaceId)
        .channels.filter(({ type, parentId }) => parentId === channelId && isThread(type))
        .sort((a, b) => compare(b.lastActivityAt, a.lastActivityAt)),
    ),
  );

/** In the order in which people joined. */
export const useVoiceMembers = (spaceId: Id, channelId: Id): VoiceState[] =>
  useSpacesStore(
    useShallow((state) =>
      dataOf(state, spaceId)
        .voiceStates.filter((voice) => voice.channelId === channelId)
        .sort((a, b) => compare(a.joinedAt, b.joinedAt)),
    ),
  );

const compare = (a: string, b: string) => (a < b ? -1 : Number(a > b));

export type MyVoice = VoiceState & { channel?: SpaceChannel; space?: Space };

export const useMyVoice = (): MyVoice | null =>
  useSpacesStore(
    useShallow((state) => {
      const voice = myVoiceState(state);
      if (!voice) return null;
      const channel = channelOf(state, voice.spaceId, voice.channelId);
      return { ...voice, channel, space: state.spaces[voice.spaceId] };
    }),
  );

export interface MemberDisplay {
  name: string;
  color?: string;
  /** The role that the colour belongs to. */
  role?: SpaceRole;
}

/** `unknown` is the name for people who are not loaded. `useUnknownName` returns it. */
export function memberDisplay(
  userId: Id,
  data: Pick<SpaceData, 'members' | 'roles'>,
  users: Record<string, SpaceUser>,
  unknown: string,
): MemberDisplay {
  const member = memberOf(data, userId);
  const role = displayRole(member, data.roles);
  const name = member?.nickname || users[userId ?? '']?.displayName || unknown;
  return { name, color: roleColorHex(role?.color), role };
}

export const useUnknownName = (): string => useT()('spaces.ui.unknown');

export const useMentionCount = (channelId: string): number =>
  useSpacesStore(({ readStates }) => readStates[channelId]?.mentionCount ?? 0);

export function useUnread(spaceId: Id): UnreadSummary {
  const channels = useSpacesStore((state) => dataOf(state, spaceId).channels);
  const readStates = useSpacesStore((state) => state.readStates);
  const notif = useSpacesStore((state) => state.notif);
  const settings = notif.filter((setting) => setting.spaceId === spaceId);
  return unreadSummary(channels, readStates, settings, useNow());
}
