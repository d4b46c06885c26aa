/*
 * Checks the rules that decide which actions a screen offers, without a backend. The first test
 * counts the roles that pass a rule, the next two try pairs of an actor and a target, and the last
 * one checks the order of the member list.
 */
import { expect, test } from 'vitest';
import type { GroupRole } from '@/core/storage/conversationRecord';
import {
  canChangeRole,
  canEditInfo,
  canRemoveMember,
  canSendMessages,
  sortMembers,
} from './groupRules';
import { DEFAULT_GROUP_SETTINGS, type GroupSettings } from './groupSettings';

/**
 * Ordered from the most to the fewest rights, with null for people outside the group. The table
 * below relies on this: 3 means owner, admin and member, and 2 means owner and admin.
 */
const ROLES: (GroupRole | null)[] = ['owner', 'admin', 'member', null];
const member = (id: string, role: GroupRole) => ({ id, role, displayName: id });
const [owner, admin, other, plain] = [
  member('Olga', 'owner'),
  member('Asha', 'admin'),
  member('Bela', 'admin'),
  member('Dev', 'member'),
];

// The second row swaps both switches, so a rule that reads the wrong one fails. In the third row,
// the deletion wins although editing is open to all members.
test.each<[Partial<GroupSettings>, senders: number, editors: number]>([
  [{}, 3, 2],
  [{ onlyAdminsSend: true, onlyAdminsEditInfo: false }, 2, 3],
  [{ deletedAt: '2026-12-26T10:00:00Z', onlyAdminsEditInfo: false }, 0, 0],
])(
  'with the settings %j, %i of 4 roles may write and %i may edit the group info',
  (changes, senders, editors) => {
    const settings = { ...DEFAULT_GROUP_SETTINGS, ...changes };
    const allowed = (rule: typeof canSendMessages) => ROLES.filter((role) => rule(role, settings));
    expect(allowed(canSendMessages)).toEqual(ROLES.slice(0, senders));
    expect(allowed(canEditInfo)).toEqual(ROLES.slice(0, editors));
  },
);

test('admins can appoint admins and step down, but only the owner can dismiss others', () => {
  for (const actor of [owner, admin]) expect(canChangeRole(actor, plain, 'admin')).toBe(true);
  // Allowed only because actor and target have the same id. Two lines below, the same change to
  // another admin is refused.
  expect(canChangeRole(admin, admin, 'member')).toBe(true);
  expect(canChangeRole(owner, admin, 'member')).toBe(true);
  expect(canChangeRole(admin, other, 'member')).toBe(false);
  // Refused because the target already has this role.
  expect(canChangeRole(admin, other, 'admin')).toBe(false);
  // Not even the owner can give up the role this way. Ownership is passed on with a transfer
  // instead.
  expect(canChangeRole(owner, owner, 'member')).toBe(false);
  expect(canChangeRole(plain, plain, 'admin')).toBe(false);
});

test('admins can remove everybody except the owner and themselves', () => {
  // The actor is among the targets, so this also covers removing oneself.
  const removable = (actor: typeof owner) =>
    [owner, admin, other, plain].filter((target) => canRemoveMember(actor, target));
  expect(removable(owner)).toEqual([admin, other, plain]);
  expect(removable(admin)).toEqual([other, plain]);
  expect(removable(plain)).toEqual([]);
});

test('members are listed by role, then by name', () => {
  const members = [plain, other, member('Émile', 'member'), owner, admin, member('Zoe', 'member')];
  const names = sortMembers(members).map(({ displayName }) => displayName);
  // 'Émile' stands between 'Dev' and 'Zoe'. A plain comparison of character codes would put it
  // after 'Zoe'.
  expect(names).toEqual(['Olga', 'Asha', 'Bela', 'Dev', 'Émile', 'Zoe']);
  // The given list keeps its order, because sortMembers sorts a copy.
  expect(members[0]).toBe(plain);
});
