/*
 * Creates, edits, deletes, orders and assigns the roles of a space in the local database, and sets
 * nicknames. The operations check rights first, then change the stored records in place and
 * announce them, so a refusal leaves nothing half done. Positions are the shared state: creating a
 * role opens a gap, deleting one closes it, and reordering only permutes the positions that are
 * already in use.
 */
import { generateUUID } from '@/core/backend';
import { FOR_ROLE } from '../../model/channel';
import { canManageRole, canModerate, highestPosition } from '../../model/permissionRules';
import { has, NONE, P } from '../../model/permissions';
import type { SpaceRole } from '../../model/space';
import { SpacesError } from '../refusals';
import { onlyKeys, ROLE_PATCH_KEYS, type RoleOperations, type RolePatch } from '../spacesBackend';
import { copy, type LocalSpaces } from './localSpaces';
import { snapshotOf } from './spaceOperations';

/** Includes @everyone. */
const MAX_ROLES = 250;
const UNNAMED = 'new role';
/** What can be changed in @everyone. Its name, colour and place in the member list are fixed. */
const EVERYONE_PATCH_KEYS = ['icon', 'permissions', 'mentionable', 'selfAssignable'] as const;

export const roleOperations = (local: LocalSpaces): RoleOperations => ({
  async createRole(spaceId, patch) {
    local.requireBase(spaceId, P.MANAGE_ROLES, 'Manage Roles');
    const roles = local.roles(spaceId);
    if (roles.length >= MAX_ROLES) throw new SpacesError('Role limit reached (250).');

    // Puts the new role where the person's highest role is now, which moves up by one. With four
    // roles at 0 to 3 and a rank of 2, the new role gets 2 and the old 2 and 3 become 3 and 4. The
    // lower bound keeps it above position 0, the upper one avoids a gap at the top.
    const position = Math.min(Math.max(1, myRank(local, spaceId)), roles.length);
    const { name, permissions = NONE } = patch;
    // The order of the keys matters: the patch replaces the defaults, and the checked name and
    // permissions replace those of the patch. Permissions are taken whole or not at all, so a
    // single bit that the person lacks leaves the role with none, without an error.
    const role: SpaceRole = {
      id: generateUUID(),
      spaceId,
      position,
      color: 0,
      icon: null,
      hoist: false,
      mentionable: false,
      selfAssignable: false,
      ...onlyKeys(patch, ROLE_PATCH_KEYS),
      name: name?.trim() || UNNAMED,
      permissions: has(local.basePerms(spaceId), permissions) ? permissions : NONE,
    };
    // Has to run before the push, or the new role would be raised too.
    for (const other of roles) if (other.position >= position) other.position++;
    roles.push(role);
    local.audit(spaceId, 'ROLE_CREATE', `created role ${role.name}`, role.id);
    announceRoles(local, spaceId);
    return copy(role);
  },

  async updateRole(roleId, spaceId, patch) {
    const role = local.findRole(spaceId, roleId);
    const isEveryone = roleId === spaceId;
    if (isEveryone) local.requireBase(spaceId, P.MANAGE_ROLES, 'Manage Roles');
    else if (!mayManage(local, role))
      throw new SpacesError('You can only edit roles below your highest role.');
    const changes: RolePatch = onlyKeys(patch, isEveryone ? EVERYONE_PATCH_KEYS : ROLE_PATCH_KEYS);
    // The bits that differ, whether added or removed. Going from 0110 to 0101 gives 0011, so the
    // person needs both of these bits. A patch without permissions gives zero.
    const changedBits = role.permissions ^ (changes.permissions ?? role.permissions);
    if (!has(local.basePerms(spaceId), changedBits))
      throw new SpacesError("You can't change permissions you don't have yourself.");

    Object.assign(role, changes);
    role.name = role.name.trim() || UNNAMED;
    local.audit(spaceId, 'ROLE_UPDATE', `updated role ${role.name}`, roleId);
    local.announce({ type: 'role.upsert', role });
  },

  async deleteRole(roleId, spaceId) {
    if (roleId === spaceId) throw new SpacesError("@everyone can't be deleted.");
    const role = local.findRole(spaceId, roleId);
    if (!mayManage(local, role))
      throw new SpacesError('You can only delete roles below your highest role.');

    // From here on `role` is only a local record. Its old position is still needed to close the
    // gap: after deleting position 2, the roles at 3 and 4 move to 2 and 3.
    local.db.roles[spaceId] = local.roles(spaceId).filter((other) => other !== role);
    for (const other of local.roles(spaceId)) if (other.position > role.position) other.position--;
    // Members and channel overwrites refer to the role by id, so both are cleared of it. Only the
    // records that really contained it are announced.
    for (const member of local.members(spaceId)) {
      if (!member.roleIds.includes(roleId)) continue;
      member.roleIds = member.roleIds.filter((id) => id !== roleId);
      local.announce({ type: 'member.upsert', member });
    }
    for (const channel of local.channels(spaceId)) {
      const others = channel.overwrites.filter(
        ({ type, id }) => type !== FOR_ROLE || id !== roleId,
      );
      if (others.length < channel.overwrites.length)
        local.announceChannel(Object.assign(channel, { overwrites: others }));
    }
    local.audit(spaceId, 'ROLE_DELETE', `deleted role ${role.name}`, roleId);
    local.announce({ type: 'role.remove', spaceId, roleId });
    announceRoles(local, spaceId);
  },

  async reorderRoles(spaceId, roleIds) {
    local.requireBase(spaceId, P.MANAGE_ROLES, 'Manage Roles');
    const listed = rolesAmong(local, spaceId, roleIds);
    // The listed roles only swap their own positions, so that a role missing in the list keeps its
    // own.
    const places = listed.map(({ position }) => position).sort((a, b) => b - a);
    // The first id in the list gets the highest place. For A at 1, B at 2 and C at 3, the list A,
    // C has the places 3 and 1, so A moves to 3, C to 1, and B stays at 2. Roles that keep their
    // place drop out and need no rank check.
    const moves = listed
      .map((role, index) => ({ role, to: places[index] ?? role.position }))
      .filter(({ role, to }) => to !== role.position);
    const rank = myRank(local, spaceId);
    // Looks at the old and the new position, so that nobody can lower a role above them or lift
    // one up to their own rank.
    if (moves.some(({ role, to }) => Math.max(role.position, to) >= rank))
      throw new SpacesError("You can't move roles at or above your highest role.");

    for (const { role, to } of moves) role.position = to;
    local.audit(spaceId, 'ROLE_UPDATE', 'reordered roles');
    announceRoles(local, spaceId);
  },

  // `roleIds` is the complete new set, not an addition. The first lookup has no use for its result
  // and only requires that the person belongs to the space.
  async setMemberRoles(spaceId, userId, roleIds) {
    local.findMember(spaceId);
    const member = local.findMember(spaceId, userId);
    const isMe = userId === local.me;
    const held = rolesAmong(local, spaceId, member.roleIds);
    const wanted = rolesAmong(local, spaceId, roleIds);
    // Only roles that are added or removed need a right. With A and B held and B and C wanted, A
    // and C are checked, so a higher role that stays in the list does no harm. People may switch
    // self-assignable roles for themselves without managing them.
    const refused = [...held, ...wanted]
      .filter((role) => held.includes(role) !== wanted.includes(role))
      .find((role) => !(isMe && role.selfAssignable) && !mayManage(local, role));
    if (refused)
      throw new SpacesError("You can't assign or remove {{role}}.", { role: refused.name });

    member.roleIds = wanted.map(({ id }) => id);
    local.audit(spaceId, 'MEMBER_ROLE_UPDATE', `updated roles for ${local.nameOf(userId)}`, userId);
    local.announce({ type: 'member.upsert', member });
    // The person may see other channels with the new roles.
    if (isMe) local.announce({ type: 'snapshot', snapshot: snapshotOf(local, spaceId) });
  },

  async setNickname(spaceId, userId, nickname) {
    const member = local.findMember(spaceId, userId);
    if (userId === local.me) local.requireBase(spaceId, P.CHANGE_NICKNAME, 'Change Nickname');
    else if (!canModerate(local.memberOf(spaceId), member, P.MANAGE_NICKNAMES, local.ctx(spaceId)))
      throw new SpacesError("You can't change this member's nickname.");
    // Null and blank input both clear the nickname.
    member.nickname = nickname?.trim() || null;
    local.announce({ type: 'member.upsert', member });
  },
});

const myRank = (local: LocalSpaces, spaceId: string) =>
  highestPosition(local.memberOf(spaceId), local.ctx(spaceId));

const mayManage = (local: LocalSpaces, role: SpaceRole) =>
  canManageRole(local.memberOf(role.spaceId), role, local.ctx(role.spaceId));

/**
 * The roles in the order of the ids. Skips duplicates, @everyone, and ids that are not of this
 * space.
 */
const rolesAmong = (local: LocalSpaces, spaceId: string, roleIds: string[]): SpaceRole[] =>
  [...new Set(roleIds)].flatMap((roleId) =>
    local.roles(spaceId).filter(({ id }) => id === roleId && id !== spaceId),
  );

/**
 * Sends all roles, because one insertion, deletion or reordering can change the positions of many.
 */
function announceRoles(local: LocalSpaces, spaceId: string): void {
  for (const role of local.roles(spaceId)) local.announce({ type: 'role.upsert', role });
}
