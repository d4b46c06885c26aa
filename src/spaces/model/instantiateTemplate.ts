/*
 * Turns a template into the records of a new space: the space itself, its roles, its channels and
 * its owner's membership. Templates refer to their parts by key, so ids for all keys are created
 * first and the records are then built from those maps. Nothing is stored here; the caller gets
 * the records together with both maps.
 */
import { generateUUID } from '@/core/backend';
import { cleanName } from '@/core/cleanName';
import { randomItem } from './chance';
import { DEFAULT_BITRATE, FOR_ROLE, newForumTags, type SpaceChannel } from './channel';
import type { Space, SpaceMember, SpaceMode, SpaceRole } from './space';
import { getTemplate, SPACE_ACCENTS, type SpaceTemplate, type TemplateChannel } from './templates';

export interface TemplateInput {
  templateId: string;
  name: string;
  ownerId: string;
  mode?: SpaceMode;
  iconUrl?: string | null;
  accent?: string;
  spaceId?: string;
  now?: string;
}

export interface TemplateInstance {
  space: Space;
  /** @everyone first. */
  roles: SpaceRole[];
  channels: SpaceChannel[];
  owner: SpaceMember;
  /** Role ids by the template's keys, and by "@everyone". */
  roleIds: IdsByKey;
  channelIds: IdsByKey;
}

type IdsByKey = Record<string, string>;

/** Creates all records of a new space. */
export function instantiateTemplate(input: TemplateInput): TemplateInstance {
  // One `now` serves all records, so the space, its channels and the owner's membership have equal
  // times.
  const { ownerId, spaceId = generateUUID(), now = new Date().toISOString() } = input;
  const template = getTemplate(input.templateId);
  const roleIds: IdsByKey = { '@everyone': spaceId, ...newIds(template.roles) };
  const channelIds = newIds(template.channels);
  // For optional references: a key that isn't in the template gives null, where `idOf` would
  // throw.
  const channelId = (key = '') => channelIds[key] ?? null;
  const creatorRoleId = roleIds[template.creatorRole ?? ''];

  const space: Space = {
    id: spaceId,
    ownerId,
    name: cleanName(input.name),
    description: null,
    iconUrl: input.iconUrl ?? null,
    accent: input.accent ?? randomItem(SPACE_ACCENTS),
    mode: input.mode ?? template.defaultMode,
    isDiscoverable: false,
    verificationLevel: 0,
    defaultNotifications: 1,
    systemChannelId: channelId(template.systemChannel),
    rulesChannelId: null,
    afkChannelId: channelId(template.afkChannel),
    memberCount: 1,
    createdAt: now,
  };
  // A position counts only channels with the same parent. For category A, its channels B and C,
  // and then category D, the positions are 0, 0, 1 and 1. `indexOf` compares by identity, which
  // works because `filter` keeps the same objects.
  const channels = template.channels.map(
    (channel): SpaceChannel => ({
      id: idOf(channelIds, channel.key),
      spaceId,
      type: channel.type,
      parentId: channelId(channel.parent),
      name: channel.name,
      topic: channel.topic ?? null,
      position: template.channels
        .filter(({ parent }) => parent === channel.parent)
        .indexOf(channel),
      overwrites: (channel.overwrites ?? []).map(({ role, allow, deny }) => ({
        type: FOR_ROLE,
        id: idOf(roleIds, role),
        allow,
        deny,
      })),
      synced: startsSynced(channel, template),
      userLimit: channel.userLimit ?? 0,
      bitrate: DEFAULT_BITRATE,
      slowmodeSec: 0,
      ...(channel.tags && { tags: newForumTags(channel.tags) }),
      createdAt: now,
      lastActivityAt: now,
    }),
  );
  // The list holds the creator role at most. The role for everyone isn't recorded in it.
  const owner: SpaceMember = {
    spaceId,
    userId: ownerId,
    nickname: null,
    roleIds: creatorRoleId ? [creatorRoleId] : [],
    joinedAt: now,
  };
  return {
    space,
    roles: rolesOf(template, spaceId, roleIds),
    channels,
    owner,
    roleIds,
    channelIds,
  };
}

/**
 * Throws for an unknown key, so a mistake in a template stops the creation instead of leaving a
 * record without an id.
 */
export function idOf(ids: IdsByKey, key: string): string {
  const id = ids[key];
  if (!id) throw new Error(`The template has no "${key}"`);
  return id;
}

const newIds = (parts: { key: string }[]): IdsByKey =>
  Object.fromEntries(parts.map(({ key }) => [key, generateUUID()]));

/**
 * Whether a channel starts synced with its category. A channel with overwrites of its own doesn't,
 * because the next change of the category would replace them.
 */
function startsSynced({ parent, overwrites = [] }: TemplateChannel, { channels }: SpaceTemplate) {
  // Categories and channels outside any category have nothing to differ from.
  if (!parent) return true;
  const inherited = channels.find(({ key }) => key === parent)?.overwrites ?? [];
  // Compares the overwrites as text, such as "mod 0 1024" for a role that is denied 1024. An exact
  // copy of the category's list counts as synced, but the same overwrites in another order don't.
  const [own, theirs] = [overwrites, inherited].map((list) =>
    list.map(({ role, allow, deny }) => `${role} ${allow} ${deny}`).join(),
  );
  return own === theirs;
}

function rolesOf(template: SpaceTemplate, spaceId: string, roleIds: IdsByKey): SpaceRole[] {
  const everyone: SpaceRole = {
    id: spaceId,
    spaceId,
    name: '@everyone',
    color: 0,
    position: 0,
    permissions: template.everyonePermissions,
    hoist: false,
    mentionable: false,
  };
  const others = template.roles.map(({ key, ...role }, index) => ({
    id: idOf(roleIds, key),
    spaceId,
    position: template.roles.length - index,
    icon: null,
    selfAssignable: false,
    ...role,
  }));
  return [everyone, ...others];
}
