import { alphabet } from '@/contacts/people';
import { hoistRole } from '../model/permissionRules';
import type { SpaceMember, SpaceRole, SpaceUser } from '../model/space';

export interface MemberGroup {
  /** The id of a role, "online" or "offline". */
  key: string;
  title: string;
  userIds: string[];
}

/**
 * Groups online members by their highest hoisted role, then lists the other online members, then
 * the offline ones.
 */
export function memberGroups(
  members: SpaceMember[],
  roles: SpaceRole[],
  users: Record<string, SpaceUser>,
  words: { online: string; offline: string; unknown: string },
): MemberGroup[] {
  const hoisted = roles.filter(({ hoist }) => hoist).sort((a, b) => b.position - a.position);
  const online: MemberGroup = { key: 'online', title: words.online, userIds: [] };
  const offline: MemberGroup = { key: 'offline', title: words.offline, userIds: [] };
  const byRole = new Map<SpaceRole | undefined, MemberGroup>(
    hoisted.map((role) => [role, { key: role.id, title: role.name, userIds: [] }]),
  );

  const names = members.map(
    ({ userId, nickname }) => nickname || users[userId]?.displayName || words.unknown,
  );
  for (const member of sortedByName(members, names)) {
    const isOffline = (users[member.userId]?.status ?? 'offline') === 'offline';
    const group = isOffline ? offline : (byRole.get(hoistRole(member, hoisted)) ?? online);
    group.userIds.push(member.userId);
  }
  return [...byRole.values(), online, offline].filter(({ userIds }) => userIds.length > 0);
}

const orders = new WeakMap<SpaceMember[], { names: string[]; sorted: SpaceMember[] }>();

/**
 * Caches the order, because presence changes all the time, and comparing thousands of names is slow
 * on phones.
 */
export function sortedByName(members: SpaceMember[], names: string[]): SpaceMember[] {
  const known = orders.get(members);
  if (known?.names.every((name, index) => name === names[index])) return known.sorted;
  // Sort by character codes first. That is fast, and leaves few names for the slow alphabetical
  // sort to move.
  const sorted = members
    .map((member, index) => ({ member, name: names[index] ?? '' }))
    .sort((a, b) => (a.name < b.name ? -1 : Number(a.name > b.name)))
    .sort((a, b) => alphabet.compare(a.name, b.name))
    .map(({ member }) => member);
  orders.set(members, { names, sorted });
  return sorted;
}
