/*
 * Runs memberGroups on one fixed set of members and roles, and compares each group as a short line
 * such as "Mods: bela". Every call passes the same members array, so the cached name order is
 * exercised too.
 */
import { expect, test } from 'vitest';
import type { PresenceStatus, SpaceMember, SpaceRole, SpaceUser } from '../model/space';
import { memberGroups } from './memberGroups';

const role = (name: string, position: number, hoist = true): SpaceRole => ({
  id: name,
  spaceId: 's',
  name,
  position,
  hoist,
  color: 0,
  permissions: 0n,
  mentionable: false,
});
const member = (userId: string, roleIds: string[] = [], nickname?: string): SpaceMember => ({
  spaceId: 's',
  userId,
  roleIds,
  nickname,
  joinedAt: '',
});
/**
 * Returns a record with one entry, so that spreading it later replaces that user as a whole.
 */
const user = (id: string, status: PresenceStatus, displayName = id): Record<string, SpaceUser> => ({
  [id]: { id, username: id, displayName, status },
});

/**
 * Quiet has the highest position but is not hoisted, and Empty has no members, so neither may
 * appear as a group.
 */
const roles = [role('Mods', 1), role('Quiet', 4, false), role('Admins', 3), role('Empty', 2)];
const members = [
  member('zoya', ['Quiet']),
  member('asha', ['Mods', 'Admins']),
  member('ghost'),
  member('bela', ['Mods']),
  member('dev', ['Admins']),
  member('tara', [], 'Ånjali'),
];
/**
 * There is no entry for ghost, who must therefore count as offline and sort under "Unknown".
 */
const users = {
  ...user('zoya', 'idle'),
  ...user('asha', 'dnd'),
  ...user('bela', 'online'),
  ...user('dev', 'offline'),
  ...user('tara', 'online'),
};
const listed = (changed = {}) =>
  memberGroups(
    members,
    roles,
    { ...users, ...changed },
    { online: 'On', offline: 'Off', unknown: 'Unknown' },
  ).map(({ title, userIds }) => `${title}: ${userIds}`);

test('members are listed once, by role and presence, and move when their status or name changes', () => {
  // asha has two hoisted roles and is listed under Admins, because position 3 beats 1. tara comes
  // before zoya through the nickname Ånjali.
  expect(listed()).toEqual(['Admins: asha', 'Mods: bela', 'On: tara,zoya', 'Off: dev,ghost']);
  expect(listed(user('bela', 'offline'))).toEqual([
    'Admins: asha',
    'On: tara,zoya',
    'Off: bela,dev,ghost',
  ]);
  // Only a name differs here, so an order cached for the same array must not be reused.
  expect(listed(user('zoya', 'idle', 'Aai'))).toContain('On: zoya,tara');
});
