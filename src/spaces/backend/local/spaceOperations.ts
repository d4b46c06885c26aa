/*
 * Lists, creates, edits, deletes and leaves spaces in the local database, and gathers the snapshot
 * of one space. Membership decides what the person can list or load. `snapshotOf` collects the
 * stored records themselves, and `getSnapshot` copies them before they leave the backend. Changes
 * go into the database first and are announced afterwards.
 */
import { instantiateTemplate } from '../../model/instantiateTemplate';
import { readUpTo } from '../../model/message';
import { P } from '../../model/permissions';
import type { SpaceSnapshot } from '../../model/space';
import { SpacesError } from '../refusals';
import { onlyKeys, SPACE_PATCH_KEYS, type SpaceOperations } from '../spacesBackend';
import { addMessage, addSpace } from './localDb';
import { copy, type LocalSpaces } from './localSpaces';

export const spaceOperations = (local: LocalSpaces): SpaceOperations => ({
  async listSpaces() {
    return copy(Object.values(local.db.spaces).filter(({ id }) => local.memberOf(id)));
  },

  async getSnapshot(spaceId) {
    if (!local.memberOf(spaceId)) throw new SpacesError('Space not found');
    return copy(snapshotOf(local, spaceId));
  },

  async createSpace({ name, mode, templateId, iconUrl, accent }) {
    const input = { name: spaceName(name), mode, templateId, iconUrl, accent, ownerId: local.me };
    const instance = instantiateTemplate(input);
    const { space, owner } = instance;
    // Has to come first, because the lookup of the system channel and the audit entry below rely
    // on the stored space.
    addSpace(local.db, instance, [owner]);
    if (space.systemChannelId) {
      const welcome = local.newMessage(local.findChannel(space.systemChannelId), {
        kind: 'system',
        content: `Welcome to **${space.name}**! This is the beginning of your Space. Invite friends to get started.`,
      });
      addMessage(local.db, welcome);
      // Marks the welcome message as read, so that the creator doesn't start with an unread
      // message.
      local.db.readStates[welcome.channelId] = readUpTo(welcome.channelId, welcome.id);
    }
    local.audit(space.id, 'SPACE_UPDATE', `created the Space ${space.name}`);
    local.announce({ type: 'space.upsert', space });
    return copy(space);
  },

  async updateSpace(spaceId, patch) {
    local.requireBase(spaceId, P.MANAGE_SPACE, 'Manage Space');
    const changes = onlyKeys(patch, SPACE_PATCH_KEYS);
    // An absent name stays absent, but a blank one is refused. This and the channel lookup run
    // before the assignment, so a refused patch changes nothing. An empty system channel needs no
    // lookup.
    if (changes.name !== undefined) changes.name = spaceName(changes.name);
    if (changes.systemChannelId) local.findChannel(changes.systemChannelId, { spaceId });
    const space = Object.assign(local.space(spaceId), changes);
    local.audit(spaceId, 'SPACE_UPDATE', `updated ${Object.keys(changes).join(', ')}`);
    local.announce({ type: 'space.upsert', space });
  },

  async deleteSpace(spaceId) {
    if (local.space(spaceId).ownerId !== local.me)
      throw new SpacesError('Only the owner can delete a Space.');
    const { db } = local;
    // Runs while the tables of the space still exist, because its channels couldn't be listed
    // afterwards.
    for (const channel of local.channels(spaceId)) local.removeChannel(channel);
    // These four tables are keyed by the space id. The lists below mix the records of all spaces
    // and have to be filtered. There is no audit entry, since the log of the space goes too.
    for (const table of [db.spaces, db.channels, db.roles, db.members]) delete table[spaceId];
    const isOfAnother = (record: { spaceId: string }) => record.spaceId !== spaceId;
    db.invites = db.invites.filter(isOfAnother);
    db.bans = db.bans.filter(isOfAnother);
    db.audit = db.audit.filter(isOfAnother);
    db.guardian = db.guardian.filter(isOfAnother);
    db.notif = db.notif.filter(isOfAnother);
    local.announce({ type: 'space.remove', spaceId });
  },

  async leaveSpace(spaceId) {
    // Otherwise the space would remain without its owner.
    if (local.space(spaceId).ownerId === local.me)
      throw new SpacesError('Transfer ownership or delete the Space before leaving.');
    local.removeMember(spaceId, local.me);
    local.db.notif = local.db.notif.filter((setting) => setting.spaceId !== spaceId);
    // The space itself stays in the database. It only disappears for this person, whom
    // `listSpaces` no longer finds among the members.
    local.announce({ type: 'space.remove', spaceId });
  },
});

export function snapshotOf(local: LocalSpaces, spaceId: string): SpaceSnapshot {
  const { voice, stages, users } = local.db;
  const members = local.members(spaceId);
  const channels = local.channels(spaceId);
  // Not a copy: changing the result would change the database. Categories are included even
  // without VIEW_CHANNEL, unlike other channels.
  return {
    space: local.space(spaceId),
    roles: local.roles(spaceId),
    members,
    channels: channels.filter(
      (channel) => channel.type === 'category' || local.may(channel, P.VIEW_CHANNEL),
    ),
    voiceStates: voice.filter((state) => state.spaceId === spaceId),
    stages: stages.filter(({ channelId }) => channels.some(({ id }) => id === channelId)),
    // Include people who have left, because their messages are still there.
    users: Object.values(users),
  };
}

function spaceName(typed: string): string {
  if (!typed.trim()) throw new SpacesError('Give your Space a name.');
  return typed.trim();
}
