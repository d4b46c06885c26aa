import { serverNow } from '@/core/serverClock';
import {
  FOR_MEMBER,
  FOR_ROLE,
  isThread,
  isVoiceLike,
  type PermissionOverwrite,
  type SpaceChannel,
} from './channel';
import {
  ALL,
  has,
  NONE,
  P,
  type PermissionBits,
  SEND_DEPENDENT,
  TIMEOUT_ALLOWED,
  VOICE_DEPENDENT,
} from './permissions';
import type { Space, SpaceMember, SpaceRole } from './space';

export interface PermContext {
  space: Space;
  roles: SpaceRole[];
  /** Needed to find the channel of a thread. */
  channels: SpaceChannel[];
  now?: number;
}

/** Missing for people who are not members. They have no permissions. */
type Somebody = SpaceMember | null | undefined;

/** The member's permissions in the whole space. A timeout only affects channels. */
export function computeBasePermissions(
  member: Somebody,
  { space, roles }: PermContext,
): PermissionBits {
  if (!member) return NONE;
  if (member.userId === space.ownerId) return ALL;
  const bits = roles
    .filter(({ id }) => id === space.id || member.roleIds.includes(id))
    .reduce((all, { permissions }) => all | permissions, NONE);
  return has(bits, P.ADMINISTRATOR) ? ALL : bits;
}

export function computeChannelPermissions(
  member: Somebody,
  channel: SpaceChannel | null | undefined,
  context: PermContext,
): PermissionBits {
  if (!member || !channel) return NONE;
  const base = computeBasePermissions(member, context);
  if (base === ALL) return ALL;

  const { type, overwrites } = governingChannel(channel, context.channels);
  let bits = layersFor(member, overwrites, context.space.id).reduce(applyLayer, base);
  if (!has(bits, P.VIEW_CHANNEL)) return NONE;
  if (isVoiceLike(type)) {
    if (!has(bits, P.CONNECT)) bits &= ~VOICE_DEPENDENT;
  } else if (type !== 'category' && !has(bits, P.SEND_MESSAGES)) bits &= ~SEND_DEPENDENT;
  return isTimedOut(member, context.now) ? bits & TIMEOUT_ALLOWED : bits;
}

const governingChannel = (channel: SpaceChannel, channels: SpaceChannel[]): SpaceChannel =>
  (isThread(channel.type) && channels.find(({ id }) => id === channel.parentId)) || channel;

/**
 * Each layer overrides those before it. The layers are @everyone, all of the member's roles
 * together, and the member.
 */
function layersFor(member: SpaceMember, overwrites: PermissionOverwrite[], everyoneId: string) {
  const ofRoles = overwrites.filter(({ type }) => type === FOR_ROLE);
  return [
    ofRoles.filter(({ id }) => id === everyoneId).slice(0, 1),
    ofRoles.filter(({ id }) => id !== everyoneId && member.roleIds.includes(id)),
    overwrites.filter(({ type, id }) => type === FOR_MEMBER && id === member.userId).slice(0, 1),
  ];
}

/** If a layer both allows and denies a permission, it is allowed. */
function applyLayer(bits: PermissionBits, layer: PermissionOverwrite[]): PermissionBits {
  const left = layer.reduce((rest, { deny }) => rest & ~deny, bits);
  return layer.reduce((all, { allow }) => all | allow, left);
}

export const isTimedOut = ({ timedOutUntil }: SpaceMember, now = serverNow()): boolean =>
  Date.parse(timedOutUntil ?? '') > now;

/** The owner ranks above every role. */
export function highestPosition(member: Somebody, { space, roles }: PermContext): number {
  if (!member) return -1;
  if (member.userId === space.ownerId) return Number.POSITIVE_INFINITY;
  return mostSenior(member, roles)?.position ?? 0;
}

/** The most senior first, without @everyone. */
export const rankedRoles = (roles: SpaceRole[]): SpaceRole[] =>
  roles.filter(({ id, spaceId }) => id !== spaceId).sort((a, b) => b.position - a.position);

/** The role that colours the member's name. */
export const displayRole = (member: Somebody, roles: SpaceRole[]): SpaceRole | undefined =>
  mostSenior(
    member,
    roles.filter(({ color }) => color !== 0),
  );

/** The role under which the member is listed. */
export const hoistRole = (member: Somebody, roles: SpaceRole[]): SpaceRole | undefined =>
  mostSenior(
    member,
    roles.filter(({ hoist }) => hoist),
  );

function mostSenior(member: Somebody, roles: SpaceRole[]): SpaceRole | undefined {
  let senior: SpaceRole | undefined;
  for (const role of roles)
    if (member?.roleIds.includes(role.id) && (!senior || role.position > senior.position))
      senior = role;
  return senior;
}

/**
 * Whether the member may edit, delete, assign and remove the role. Administrators, too, can only
 * manage roles below their own.
 */
export const canManageRole = (member: Somebody, role: SpaceRole, context: PermContext): boolean =>
  canGrant(member, P.MANAGE_ROLES, context) && role.position < highestPosition(member, context);

/** Members can only grant or deny permissions that they have themselves. */
export const canGrant = (member: Somebody, bits: PermissionBits, context: PermContext): boolean =>
  has(computeBasePermissions(member, context), bits);

/** Only people of lower rank can be moderated, so never oneself and never the owner. */
export function canModerate(
  actor: Somebody,
  target: Somebody,
  bits: PermissionBits,
  context: PermContext,
): boolean {
  if (!target || !has(computeBasePermissions(actor, context), bits)) return false;
  return highestPosition(target, context) < highestPosition(actor, context);
}

/** People who are not members any more can be banned, too. */
export const canBan = (actor: Somebody, target: Somebody, context: PermContext): boolean =>
  target
    ? canModerate(actor, target, P.BAN_MEMBERS, context)
    : canGrant(actor, P.BAN_MEMBERS, context);

export const roleColorHex = (color: number | null | undefined): string | undefined =>
  color ? `#${color.toString(16).padStart(6, '0')}` : undefined;
