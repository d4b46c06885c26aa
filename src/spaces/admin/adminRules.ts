/*
 * Holds the plain calculations behind editing a space's roles and channel overwrites. An overwrite
 * is two sets of bits, allow and deny: `overwriteFor` finds the pair of a target, `stateOf` reads
 * one bit of it as one of three states, and `withState` or `withPrivate` returns a changed pair
 * for saving. Nothing here changes its arguments or keeps state.
 */
import { cutText } from '@/core/cutText';
import { FOR_ROLE, type PermissionOverwrite, type SpaceChannel } from '../model/channel';
import { type ChannelKind, PERMISSION_META, type PermissionMeta } from '../model/permissionMeta';
import { has, NONE, P, type PermissionBits, toggle } from '../model/permissions';

export type Bits = Pick<PermissionOverwrite, 'allow' | 'deny'>;
export type OverwriteTarget = Pick<PermissionOverwrite, 'type' | 'id'>;
export type OverwriteState = 'deny' | 'inherit' | 'allow';
export type OverwriteKind = ChannelKind | 'category';

/** The last entry, 0, means no colour. */
export const ROLE_COLORS = [
  0xd6a657, 0xe7bd72, 0xe0694a, 0xc98a6b, 0x86c09f, 0x5e8f6f, 0x8fa7c0, 0x6f86b5, 0xa98bb5,
  0xb5838f, 0x9c5b43, 0x7a8a5a, 0x2f8f8f, 0xbfb08a, 0xa9a595, 0,
];
const MAX_ICON_LENGTH = 4;

export const roleIconOf = (typed: string): string | null => cutText(typed, MAX_ICON_LENGTH) || null;

/** Returns the ids after swapping one with its neighbour, or null if there is no neighbour. */
export function movedBy(ids: string[], id: string, step: -1 | 1): string[] | null {
  // An unknown id gives place -1, and with step 1 the neighbour would be `ids[0]`, so the place is
  // checked too. Moving `b` in `[a, b, c]` by 1 gives `[a, c, b]`; moving `c` by 1 finds no
  // neighbour and gives null.
  const place = ids.indexOf(id);
  const neighbour = ids[place + step];
  return place < 0 || !neighbour ? null : ids.with(place, neighbour).with(place + step, id);
}

export const keywordsOf = (typed: string): string[] =>
  typed
    .split(',')
    .map((word) => word.trim())
    .filter(Boolean);

/**
 * The overwrite for everyone is a role overwrite that has the space's own id.
 */
export const everyoneIn = (spaceId: string): OverwriteTarget => ({ type: FOR_ROLE, id: spaceId });

export const isSameTarget = (a: OverwriteTarget, b: OverwriteTarget): boolean =>
  a.type === b.type && a.id === b.id;

export const overwriteFor = (channel: SpaceChannel | undefined, target: OverwriteTarget): Bits =>
  channel?.overwrites.find((one) => isSameTarget(one, target)) ?? { allow: NONE, deny: NONE };

export const kindOf = ({ type }: SpaceChannel): OverwriteKind =>
  type === 'category' || type === 'voice' || type === 'stage' ? type : 'text';

/**
 * A category offers each permission that applies to at least one kind of channel.
 */
export const permissionsFor = (kind: OverwriteKind): PermissionMeta[] =>
  PERMISSION_META.filter(({ channel }) =>
    kind === 'category' ? channel.length > 0 : channel.includes(kind),
  );

/**
 * Allow wins if a bit is in both sets.
 */
export const stateOf = ({ allow, deny }: Bits, bit: PermissionBits): OverwriteState =>
  has(allow, bit) ? 'allow' : has(deny, bit) ? 'deny' : 'inherit';

export const withState = (
  { allow, deny }: Bits,
  bit: PermissionBits,
  state: OverwriteState,
): Bits => ({
  allow: toggle(allow, bit, state === 'allow'),
  deny: toggle(deny, bit, state === 'deny'),
});

/**
 * Making a channel public only lifts the denial. An explicit allow stays, which `withState` with
 * 'inherit' would clear.
 */
export const withPrivate = (bits: Bits, isPrivate: boolean): Bits =>
  isPrivate
    ? withState(bits, P.VIEW_CHANNEL, 'deny')
    : { ...bits, deny: toggle(bits.deny, P.VIEW_CHANNEL, false) };
