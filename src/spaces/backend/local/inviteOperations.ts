/*
 * Implements invites and open joining on the local database. An invite is created with a random
 * code, found again by code or link as long as it has not expired, and then previewed or accepted.
 * Accepting an invite and joining a discoverable space end in the same join step, which refuses
 * banned people, adds the member if needed and announces the space.
 */
import { textMatcher } from '@/core/foldText';
import { between } from '../../model/chance';
import {
  inviteCodeOf,
  inviteExpired,
  type SpaceInvite,
  type SpaceListing,
} from '../../model/invite';
import { has, P } from '../../model/permissions';
import type { Space } from '../../model/space';
import { SpacesError } from '../refusals';
import type { InviteOperations } from '../spacesBackend';
import { addMessage } from './localDb';
import { copy, type LocalSpaces, nowIso } from './localSpaces';

/** Letters and digits, without those that look alike. */
const CODE_SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnpqrstuvwxyz23456789';
const CODE_LENGTH = 8;

export const inviteOperations = (local: LocalSpaces): InviteOperations => ({
  async createInvite(spaceId, { channelId = null, maxUses, maxAgeSec }) {
    local.requireBase(spaceId, P.CREATE_INVITE, 'Create Invite');
    // The result is not used: the call is there to look the channel up within this space before
    // the invite refers to it.
    if (channelId) local.findChannel(channelId, { spaceId });
    const invite: SpaceInvite = {
      code: newCode(),
      spaceId,
      channelId,
      inviterId: local.me,
      maxUses,
      uses: 0,
      maxAgeSec,
      createdAt: nowIso(),
    };
    local.db.invites.push(invite);
    local.audit(spaceId, 'INVITE_CREATE', `created invite ${invite.code}`);
    return copy(invite);
  },

  async listInvites(spaceId) {
    // Without the right to manage the space, people see just the invites they created themselves.
    const seesAll = has(local.basePerms(spaceId), P.MANAGE_SPACE);
    return copy(
      local.db.invites
        .filter((invite) => invite.spaceId === spaceId && !inviteExpired(invite))
        .filter(({ inviterId }) => seesAll || inviterId === local.me),
    );
  },

  async revokeInvite(code) {
    const invite = local.db.invites.find((invite) => invite.code === code);
    // An unknown or already revoked code is no error, so revoking twice is harmless. People may
    // revoke their own invites without a further permission.
    if (!invite) return;
    if (invite.inviterId !== local.me)
      local.requireBase(invite.spaceId, P.MANAGE_SPACE, 'Manage Space');
    local.db.invites = local.db.invites.filter((other) => other.code !== code);
    local.audit(invite.spaceId, 'INVITE_DELETE', `revoked invite ${code}`);
  },

  // Gives null for an invite that doesn't work, where accepting throws.
  async previewInvite(codeOrLink) {
    const invite = workingInvite(local, codeOrLink);
    if (!invite) return null;
    const space = local.space(invite.spaceId);
    return {
      code: invite.code,
      space: listingOf(space),
      ...countsOf(local, space),
      alreadyMember: local.memberOf(space.id) !== undefined,
    };
  },

  async acceptInvite(codeOrLink) {
    const invite = workingInvite(local, codeOrLink);
    if (!invite) throw new SpacesError('This invite is invalid or has expired.');
    // Joining comes before the count goes up, so a banned person, for whom join throws, doesn't
    // use up the invite.
    const space = join(local, local.space(invite.spaceId));
    invite.uses++;
    return space;
  },

  async listDiscoverable(query = '') {
    const isWanted = textMatcher(query);
    return Object.values(local.db.spaces)
      .filter((space) => isOpen(space) && (isWanted(space.name) || isWanted(space.description)))
      .map((space) => ({ ...listingOf(space), ...countsOf(local, space) }));
  },

  async joinDiscoverable(spaceId) {
    const space = local.space(spaceId);
    if (!isOpen(space)) throw new SpacesError('This Space is invite-only.');
    return join(local, space);
  },
});

const newCode = () =>
  Array.from({ length: CODE_LENGTH }, () => CODE_SIGNS.charAt(between(0, CODE_SIGNS.length))).join(
    '',
  );

function workingInvite(local: LocalSpaces, codeOrLink: string): SpaceInvite | undefined {
  const code = inviteCodeOf(codeOrLink);
  return local.db.invites.find((invite) => invite.code === code && !inviteExpired(invite));
}

/**
 * Both conditions are checked for the list and again on joining, so knowing the id of a private
 * space is not enough to get in this way.
 */
const isOpen = ({ isDiscoverable, mode }: Space) => isDiscoverable && mode === 'community';

function listingOf({ id, name, iconUrl, accent, mode, description }: Space): SpaceListing {
  return { id, name, iconUrl, accent, mode, description };
}

function countsOf(local: LocalSpaces, { id, memberCount }: Space) {
  // A member without a user record counts as offline. The total comes from the space itself, not
  // from this list.
  const statuses = local
    .members(id)
    .map(({ userId }) => local.db.users[userId]?.status ?? 'offline');
  return { memberCount, onlineCount: statuses.filter((status) => status !== 'offline').length };
}

function join(local: LocalSpaces, space: Space): Space {
  const { id: spaceId, systemChannelId } = space;
  if (local.db.bans.some((ban) => ban.spaceId === spaceId && ban.userId === local.me))
    throw new SpacesError('You are banned from this Space.');
  // Somebody who is already a member is not added again and causes no second join message, but
  // still gets the space back.
  if (!local.memberOf(spaceId)) {
    const member = { spaceId, userId: local.me, roleIds: [], joinedAt: nowIso() };
    local.setMembers(spaceId, [...local.members(spaceId), member]);
    // The join message is written after the member has been added, and is left out if the space
    // has no system channel.
    if (systemChannelId)
      addMessage(local.db, local.newMessage(local.findChannel(systemChannelId), { kind: 'join' }));
  }
  local.announce({ type: 'space.upsert', space });
  return copy(space);
}
