import { generateUUID } from '@/core/backend';
import {
  channelNameFor,
  DEFAULT_BITRATE,
  FOR_MEMBER,
  FOR_ROLE,
  isThread,
  newForumTags,
  type PermissionOverwrite,
  type SpaceChannel,
  withOverwrite,
} from '../../model/channel';
import { has, NONE, P } from '../../model/permissions';
import { SpacesError } from '../refusals';
import {
  CHANNEL_PATCH_KEYS,
  type ChannelOperations,
  type ChannelPatch,
  onlyKeys,
  THREAD_PATCH_KEYS,
} from '../spacesBackend';
import { copy, type LocalSpaces, nowIso } from './localSpaces';
import { requireNoTimeout } from './sendingRules';

export const channelOperations = (local: LocalSpaces): ChannelOperations => ({
  async createChannel(input) {
    const { spaceId, type, isPrivate, allowRoleIds = [] } = input;
    const parent = categoryFor(local, input, input.parentId);
    if (parent) local.requireChan(parent, P.MANAGE_CHANNELS, 'Manage Channels');
    else local.requireBase(spaceId, P.MANAGE_CHANNELS, 'Manage Channels');
    const name = channelNameFor(type, input.name);
    if (!name) throw new SpacesError('Channel name is required.');
    for (const roleId of allowRoleIds) local.findRole(spaceId, roleId);

    const parentId = parent?.id ?? null;
    const inherited = copy(parent?.overwrites ?? []);
    const createdAt = nowIso();
    const channel: SpaceChannel = {
      id: generateUUID(),
      spaceId,
      type,
      parentId,
      name,
      topic: input.topic ?? null,
      position:
        Math.max(-1, ...childrenOf(local, spaceId, parentId).map(({ position }) => position)) + 1,
      overwrites: isPrivate ? hidden(inherited, spaceId, allowRoleIds, local.me) : inherited,
      synced: parent !== undefined && !isPrivate,
      userLimit: input.userLimit ?? 0,
      bitrate: DEFAULT_BITRATE,
      slowmodeSec: 0,
      ...(type === 'forum' && { tags: newForumTags({ Question: '❓', Discussion: '💬' }) }),
      createdAt,
      lastActivityAt: createdAt,
    };
    local.channels(spaceId).push(channel);
    local.audit(spaceId, 'CHANNEL_CREATE', `created ${type} channel ${name}`, channel.id);
    local.announceChannel(channel);
    return copy(channel);
  },

  async updateChannel(channelId, patch) {
    const channel = local.findChannel(channelId);
    const keys = isThread(channel.type) ? THREAD_PATCH_KEYS : CHANNEL_PATCH_KEYS;
    const changes: ChannelPatch = onlyKeys(patch, keys);
    const isOwnThread = channel.ownerId === local.me && local.may(channel, P.VIEW_CHANNEL);
    if (!isOwnThread || changes.locked !== undefined) requireManaging(local, channel);
    requireNoTimeout(local, channel);
    if (changes.name?.trim() === '') throw new SpacesError('Channel name is required.');
    Object.assign(channel, changes);
    const summary = `updated #${channel.name} (${Object.keys(changes).join(', ')})`;
    local.audit(channel.spaceId, 'CHANNEL_UPDATE', summary, channelId);
    local.announceChannel(channel);
  },

  async deleteChannel(channelId) {
    const channel = local.findChannel(channelId);
    const { spaceId } = channel;
    requireManaging(local, channel);
    const children = childrenOf(local, spaceId, channelId);
    local.removeChannel(channel);
    local.audit(spaceId, 'CHANNEL_DELETE', `deleted #${channel.name}`, channelId);
    local.announce({ type: 'channel.remove', spaceId, channelId });
    for (const child of children) {
      if (isThread(child.type)) local.removeChannel(child);
      else local.announceChannel(Object.assign(child, { parentId: null }));
    }
    const space = local.space(spaceId);
    for (const key of ['systemChannelId', 'afkChannelId'] as const) {
      if (space[key] !== channelId) continue;
      space[key] = null;
      local.announce({ type: 'space.upsert', space });
    }
  },

  async reorderChannels(spaceId, placements) {
    local.requireBase(spaceId, P.MANAGE_CHANNELS, 'Manage Channels');
    const moves = placements.flatMap(({ id, parentId, position }) => {
      const channel = local.channels(spaceId).find((channel) => channel.id === id);
      if (!channel || isThread(channel.type)) return [];
      return { channel, parent: categoryFor(local, channel, parentId), position };
    });
    for (const { channel, parent, position } of moves) {
      if (parent && parent.id !== channel.parentId && channel.synced !== false)
        channel.overwrites = copy(parent.overwrites);
      local.announceChannel(Object.assign(channel, { parentId: parent?.id ?? null, position }));
    }
  },

  setOverwrite: async (channelId, overwrite) => setOverwrite(local, channelId, overwrite),

  removeOverwrite: async (channelId, type, id) =>
    setOverwrite(local, channelId, { type, id, allow: NONE, deny: NONE }),

  async syncWithCategory(channelId) {
    const channel = local.findChannel(channelId);
    local.requireChan(channel, P.MANAGE_ROLES, 'Manage Permissions');
    if (!channel.parentId || isThread(channel.type))
      throw new SpacesError('This channel is not in a category.');
    channel.overwrites = copy(local.findChannel(channel.parentId).overwrites);
    channel.synced = true;
    local.announceChannel(channel);
  },
});

/** Finds the category to put a channel into. Categories themselves are always at the top level. */
function categoryFor(
  local: LocalSpaces,
  { spaceId, type }: Pick<SpaceChannel, 'spaceId' | 'type'>,
  parentId?: string | null,
): SpaceChannel | undefined {
  if (!parentId || type === 'category') return undefined;
  return local.findChannel(parentId, { spaceId, types: ['category'] });
}

const childrenOf = (local: LocalSpaces, spaceId: string, parentId: string | null) =>
  local.channels(spaceId).filter((channel) => (channel.parentId ?? null) === parentId);

/** Overwrites that hide a channel from everybody except these roles and this person. */
function hidden(
  inherited: PermissionOverwrite[],
  everyoneId: string,
  roleIds: string[],
  userId: string,
): PermissionOverwrite[] {
  const closed = { type: FOR_ROLE, id: everyoneId, allow: NONE, deny: P.VIEW_CHANNEL } as const;
  let overwrites = withOverwrite(inherited, closed);
  for (const roleId of roleIds) overwrites = withView(overwrites, FOR_ROLE, roleId);
  return withView(overwrites, FOR_MEMBER, userId);
}

/**
 * Extends an inherited overwrite, because only the first of two overwrites for a member would
 * count.
 */
function withView(
  overwrites: PermissionOverwrite[],
  type: PermissionOverwrite['type'],
  id: string,
) {
  const { allow = NONE, deny = NONE } =
    overwrites.find((other) => other.type === type && other.id === id) ?? {};
  return withOverwrite(overwrites, { type, id, allow: allow | P.VIEW_CHANNEL, deny });
}

function requireManaging(local: LocalSpaces, channel: SpaceChannel): void {
  if (isThread(channel.type)) local.requireChan(channel, P.MANAGE_THREADS, 'Manage Threads');
  else local.requireChan(channel, P.MANAGE_CHANNELS, 'Manage Channels');
}

function setOverwrite(local: LocalSpaces, channelId: string, overwrite: PermissionOverwrite): void {
  const channel = local.findChannel(channelId);
  const { spaceId } = channel;
  const bits = overwrite.allow | overwrite.deny;
  local.requireChan(channel, P.MANAGE_ROLES, 'Manage Permissions');
  if (!has(local.basePerms(spaceId), bits))
    throw new SpacesError("You can't allow or deny permissions you don't have yourself.");
  // An overwrite for somebody who has left can still be removed.
  if (bits !== NONE) {
    if (overwrite.type === FOR_ROLE) local.findRole(spaceId, overwrite.id);
    else local.findMember(spaceId, overwrite.id);
  }

  channel.overwrites = withOverwrite(channel.overwrites, overwrite);
  if (channel.type !== 'category') channel.synced = false;
  for (const child of childrenOf(local, spaceId, channelId)) {
    if (!child.synced) continue;
    child.overwrites = copy(channel.overwrites);
    local.announceChannel(child);
  }
  local.audit(spaceId, 'OVERWRITE_UPDATE', `changed permissions on #${channel.name}`, channelId);
  local.announceChannel(channel);
}
