import { alphabet } from '@/contacts/people';
import type { GroupRole } from '@/core/storage/conversationRecord';
import type { GroupSettings } from './groupSettings';

interface Member {
  id: string;
  role: GroupRole;
}

/** Missing for people who are not members, and while the group loads. */
type Role = GroupRole | null | undefined;

const RANKS: Record<GroupRole, number> = { owner: 0, admin: 1, member: 2 };

// The backend checks permissions itself. These rules only decide what a screen offers.

export const isAdminRole = (role: Role): boolean => role === 'owner' || role === 'admin';

export const canManageMembers = isAdminRole;
export const canManageInvites = isAdminRole;
/** Also decides who may approve requests to join. */
export const canChangeSettings = isAdminRole;

export const canTransferOwnership = (role: Role): boolean => role === 'owner';
export const canDeleteGroup = canTransferOwnership;

export const canSendMessages = (role: Role, settings: GroupSettings): boolean =>
  isOpenTo(role, settings, settings.onlyAdminsSend);

export const canEditInfo = (role: Role, settings: GroupSettings): boolean =>
  isOpenTo(role, settings, settings.onlyAdminsEditInfo);

/** Admins can appoint admins and step down. Only the owner can dismiss others. */
export function canChangeRole(actor: Member, target: Member, newRole: GroupRole): boolean {
  if (!isAdminRole(actor.role) || target.role === 'owner' || target.role === newRole) return false;
  return newRole === 'admin' || actor.role === 'owner' || actor.id === target.id;
}

/** People can't remove themselves, because they can leave instead. */
export const canRemoveMember = (actor: Member, target: Member): boolean =>
  actor.id !== target.id && isAdminRole(actor.role) && target.role !== 'owner';

/** In a community, people can only remove members of a lower rank, and only change their roles. */
export const canRemoveFromCommunity = (
  actor: Pick<Member, 'role'>,
  target: Pick<Member, 'role'>,
): boolean => RANKS[actor.role] < RANKS[target.role];

/** The owner first, then admins and members by name. */
export const sortMembers = <T extends { role: GroupRole; displayName: string }>(
  members: readonly T[],
): T[] =>
  [...members].sort(
    (first, second) =>
      RANKS[first.role] - RANKS[second.role] ||
      alphabet.compare(first.displayName, second.displayName),
  );

function isOpenTo(role: Role, { deletedAt }: GroupSettings, onlyAdmins: boolean): boolean {
  if (!role || deletedAt) return false;
  return !onlyAdmins || isAdminRole(role);
}
