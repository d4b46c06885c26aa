/*
 * Checks who may do what in a space, on a space built from the real "gaming" template, so that its
 * roles and presets are tested together with the rules. Small helpers create members, timeouts and
 * overwrites from short role keys. A table then gives the exact permission bits for each case, in
 * a channel and in a thread below it. The remaining tests cover managing roles and members, the
 * role that decides a name's colour, and which template channels begin unsynced. The clock is
 * fixed, so timeouts can be tested to the millisecond.
 */
import { expect, test } from 'vitest';
import { FOR_MEMBER, FOR_ROLE, type PermissionOverwrite, type SpaceChannel } from './channel';
import { idOf, instantiateTemplate } from './instantiateTemplate';
import { PERMISSION_META } from './permissionMeta';
import {
  canManageRole,
  canModerate,
  computeChannelPermissions,
  displayRole,
  hoistRole,
  roleColorHex,
} from './permissionRules';
import {
  ADMIN_PRESET,
  ALL,
  DEFAULT_EVERYONE,
  MODERATOR_PRESET,
  NONE,
  P,
  permsFromString,
  SEND_DEPENDENT,
  TIMEOUT_ALLOWED,
  VOICE_DEPENDENT,
} from './permissions';
import type { SpaceMember } from './space';
import { SPACE_TEMPLATES } from './templates';

const NOW = Date.parse('2026-01-01T12:00:00.000Z');
const gaming = instantiateTemplate({ templateId: 'gaming', name: 'Owls', ownerId: 'owner' });
const context = { ...gaming, now: NOW };
const roleId = (key: string) => idOf(gaming.roleIds, key);

/**
 * Being the owner depends on the user id, not on a role: member('owner') has no roles and still
 * counts as the owner.
 */
const member = (userId: string, ...keys: string[]): SpaceMember => ({
  ...gaming.owner,
  userId,
  roleIds: keys.map(roleId),
});
/**
 * Relative to the fixed clock: 1 is a timeout with one millisecond left, 0 is one that ends right
 * now.
 */
const timedOut = (somebody: SpaceMember, ms: number) => ({
  ...somebody,
  timedOutUntil: new Date(NOW + ms).toISOString(),
});
/**
 * The key "asha" makes an overwrite for that member, and any other key is taken as a role of the
 * template.
 */
const of = (key: string, allow: bigint, deny: bigint): PermissionOverwrite =>
  key === 'asha'
    ? { type: FOR_MEMBER, id: key, allow, deny }
    : { type: FOR_ROLE, id: roleId(key), allow, deny };

test('the permission sets match the numbers in stored roles, and every permission has one description', () => {
  // Written as numbers on purpose. Stored roles hold these bits, so moving a permission to another
  // bit would change what existing roles allow.
  expect([
    ALL,
    DEFAULT_EVERYONE,
    MODERATOR_PRESET,
    ADMIN_PRESET,
    VOICE_DEPENDENT,
    SEND_DEPENDENT,
    TIMEOUT_ALLOWED,
  ]).toEqual([
    0x1fffffffffffn,
    0x6f90635ce41n,
    0x1fff0ff7efc3n,
    0x1fff0ff7efcbn,
    0x8103e00300n,
    0x6000002d000n,
    0x10400n,
  ]);
  expect(PERMISSION_META.map(({ key }) => key).sort()).toEqual(Object.keys(P).sort());
  // Decimal digits count, with spaces around them or as a number. Anything else gives no
  // permissions instead of throwing. The first value is 2^45 - 1, which is ALL.
  expect([' 35184372088831 ', 8, '-1', '0x8', 'abc', '', null].map(permsFromString)).toEqual([
    ALL,
    8n,
    NONE,
    NONE,
    NONE,
    NONE,
    NONE,
  ]);
});

const asha = member('asha', 'mod', 'member');
const { SEND_MESSAGES: SEND, VIEW_CHANNEL: VIEW, CONNECT } = P;
/**
 * Whoever can't send also loses the permissions that depend on sending, such as those in
 * SEND_DEPENDENT.
 */
const MUTED = MODERATOR_PRESET & ~SEND & ~SEND_DEPENDENT;

test.each<[string, SpaceMember | null, SpaceChannel['type'], PermissionOverwrite[], bigint]>([
  ['a stranger', null, 'text', [of('@everyone', VIEW, NONE)], NONE],
  [
    'no roles',
    member('bela'),
    'text',
    [of('mod', NONE, VIEW), of('asha', NONE, VIEW)],
    DEFAULT_EVERYONE,
  ],
  ['the owner, timed out', timedOut(member('owner'), 1), 'text', [of('@everyone', NONE, ALL)], ALL],
  ['an administrator', member('asha', 'admin'), 'text', [of('asha', NONE, VIEW)], ALL],
  [
    'a role over @everyone',
    asha,
    'text',
    [of('member', NONE, SEND), of('@everyone', SEND, NONE)],
    MUTED,
  ],
  [
    'allowing among roles',
    asha,
    'text',
    [of('member', SEND, NONE), of('mod', NONE, SEND)],
    MODERATOR_PRESET,
  ],
  ['the member over roles', asha, 'text', [of('asha', NONE, SEND), of('mod', SEND, NONE)], MUTED],
  ['out of sight', asha, 'text', [of('@everyone', P.MANAGE_CHANNELS, VIEW)], NONE],
  [
    'a room without connecting',
    asha,
    'stage',
    [of('mod', NONE, CONNECT | SEND)],
    MODERATOR_PRESET & ~CONNECT & ~SEND & ~VOICE_DEPENDENT,
  ],
  [
    'a category',
    asha,
    'category',
    [of('mod', NONE, CONNECT | SEND)],
    MODERATOR_PRESET & ~CONNECT & ~SEND,
  ],
  ['the last moment of a timeout', timedOut(asha, 1), 'text', [], TIMEOUT_ALLOWED],
  ['its end', timedOut(asha, 0), 'text', [], MODERATOR_PRESET],
])('permissions in a channel and its threads: %s', (_, somebody, type, overwrites, expected) => {
  const channel = {
    id: 'c',
    spaceId: gaming.space.id,
    type,
    name: 'c',
    position: 0,
    overwrites,
    createdAt: '',
    lastActivityAt: '',
  };
  // Has no overwrites of its own, so it can only reach the expected result through its parent,
  // which is the one channel in the context.
  const thread = {
    ...channel,
    id: 't',
    type: 'private_thread' as const,
    parentId: 'c',
    overwrites: [],
  };
  for (const where of [channel, thread])
    expect(computeChannelPermissions(somebody, where, { ...context, channels: [channel] })).toBe(
      expected,
    );
});

test('administrators can only manage roles below their own, the owner can manage all', () => {
  const [owner, admin] = [member('owner'), member('asha', 'admin')];
  const managed = (somebody: SpaceMember) =>
    gaming.roles.filter((role) => canManageRole(somebody, role, context)).map(({ name }) => name);
  expect(managed(owner)).toHaveLength(4);
  expect(managed(admin)).toEqual(['@everyone', 'Moderator', 'Member']);
  expect(managed(asha)).toEqual([]);

  // In order: the owner, the administrator, another of equal rank, a moderator, and somebody who
  // isn't a member. Nobody reaches themselves or an equal.
  const targets = [owner, admin, member('bela', 'admin'), member('chand', 'mod'), null];
  const reach = (actor: SpaceMember) =>
    targets.map((target) => canModerate(actor, target, P.BAN_MEMBERS, context));
  expect(reach(admin)).toEqual([false, false, false, true, false]);
  expect(reach(owner)).toEqual([false, true, true, true, false]);
});

test('a name gets the colour of the highest role that has one', () => {
  // Only "Member" gets a colour, 255, which is pure blue, and 0 means none. Asha's higher role is
  // therefore skipped for the colour, though not for the hoisted role.
  const roles = gaming.roles.map((role) => ({ ...role, color: role.name === 'Member' ? 255 : 0 }));
  expect(roleColorHex(displayRole(asha, roles)?.color)).toBe('#0000ff');
  expect(hoistRole(asha, roles)?.name).toBe('Moderator');
  expect(hoistRole(member('bela', 'member'), roles)).toBeUndefined();
});

test('template channels start synced, unless they have overwrites of their own', () => {
  const unsynced = SPACE_TEMPLATES.flatMap(({ id }) =>
    instantiateTemplate({ templateId: id, name: 'x', ownerId: 'owner' }).channels.filter(
      ({ synced }) => !synced,
    ),
  );
  // Names repeat because several templates have a channel of that name. The order is that of the
  // templates and of their channels.
  expect(unsynced.map(({ name }) => name).join(' ')).toBe(
    'rules announcements AFK resources welcome rules announcements updates supporters-lounge',
  );
});
