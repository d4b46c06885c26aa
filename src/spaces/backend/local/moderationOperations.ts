/*
 * Lets moderators kick, ban and time out members, and manages bans, the audit log and Guardian
 * rules. Actions against a member compare the actor with the target, while the others need a
 * permission in the space. Kicks and bans both remove the member through shutOut. Bans, audit
 * entries and rules of all spaces lie in one array each, so reads pick the rows of one space and
 * writes must keep the rest.
 */
import type { Phrase } from '@/i18n/phrases';
import { isThread } from '../../model/channel';
import { canBan, canModerate } from '../../model/permissionRules';
import { has, P, type PermissionBits } from '../../model/permissions';
import { SpacesError } from '../refusals';
import type { ModerationOperations } from '../spacesBackend';
import { copy, type LocalSpaces, nowIso } from './localSpaces';
import { removeMessages } from './messageOperations';

const NO_KICK =
  "You can't kick this member (missing permission or they have an equal/higher role).";
const NO_BAN = "You can't ban this member (missing permission or they have an equal/higher role).";
const NO_TIMEOUT =
  "You can't timeout this member (missing permission or they have an equal/higher role).";

export const moderationOperations = (local: LocalSpaces): ModerationOperations => ({
  async kickMember(spaceId, userId, reason) {
    requireModerate(local, spaceId, userId, P.KICK_MEMBERS, NO_KICK);
    shutOut(local, spaceId, userId);
    // The name comes from the users, not the members, so it is still found after the removal.
    local.audit(spaceId, 'MEMBER_KICK', `kicked ${local.nameOf(userId)}`, userId, reason);
  },

  async banMember(spaceId, userId, { reason, purgeSeconds = 0 }) {
    // The target may be undefined here, so canBan also decides about people who aren't members.
    if (!canBan(local.memberOf(spaceId), local.memberOf(spaceId, userId), local.ctx(spaceId)))
      throw new SpacesError(NO_BAN);
    shutOut(local, spaceId, userId);
    // A second ban replaces the first, so a person has at most one row per space.
    local.db.bans = [
      ...otherBans(local, spaceId, userId),
      { spaceId, userId, reason: reason ?? null, bannedBy: local.me, createdAt: nowIso() },
    ];
    // Drops the invites that the banned person made for this space. Their invites to other spaces
    // stay.
    local.db.invites = local.db.invites.filter(
      (invite) => invite.spaceId !== spaceId || invite.inviterId !== userId,
    );
    // With purgeSeconds at 3600, a ban at 12:00 deletes what the person wrote from 11:00 on. The
    // default of 0 deletes nothing.
    if (purgeSeconds > 0) purge(local, spaceId, userId, Date.now() - purgeSeconds * 1000);
    local.audit(spaceId, 'MEMBER_BAN_ADD', `banned ${local.nameOf(userId)}`, userId, reason);
  },

  async unbanMember(spaceId, userId) {
    local.requireBase(spaceId, P.BAN_MEMBERS, 'Ban Members');
    // Unbanning somebody who isn't banned changes no ban and is no error, but it is still logged.
    local.db.bans = otherBans(local, spaceId, userId);
    local.audit(spaceId, 'MEMBER_BAN_REMOVE', `unbanned ${local.nameOf(userId)}`, userId);
  },

  async listBans(spaceId) {
    local.requireBase(spaceId, P.BAN_MEMBERS, 'Ban Members');
    return copiesOf(local.db.bans, spaceId);
  },

  async timeoutMember(spaceId, userId, until, reason) {
    requireModerate(local, spaceId, userId, P.MODERATE_MEMBERS, NO_TIMEOUT);
    const member = Object.assign(local.findMember(spaceId, userId), { timedOutUntil: until });
    // An empty end time lifts the timeout, and the log then says so.
    const summary = `${until ? 'timed out' : 'removed timeout from'} ${local.nameOf(userId)}`;
    local.audit(spaceId, 'MEMBER_TIMEOUT', summary, userId, reason);
    local.announce({ type: 'member.upsert', member });
  },

  async listAuditLog(spaceId) {
    local.requireBase(spaceId, P.VIEW_AUDIT_LOG, 'View Audit Log');
    return copiesOf(local.db.audit, spaceId);
  },

  async listGuardianRules(spaceId) {
    // Other members don't get the rules, because they could avoid the blocked words.
    return has(local.basePerms(spaceId), P.MANAGE_SPACE)
      ? copiesOf(local.db.guardian, spaceId)
      : [];
  },

  async saveGuardianRule(rule) {
    const { id, spaceId, name } = rule;
    local.requireBase(spaceId, P.MANAGE_SPACE, 'Manage Space');
    // Roles that don't exist in the space are left out of the exemptions.
    const exemptRoleIds = rule.exemptRoleIds.filter((roleId) =>
      local.roles(spaceId).some((role) => role.id === roleId),
    );
    // Adds a new rule or replaces the one with the same id, which moves it to the end. The copy
    // keeps later changes by the caller out of the database.
    local.db.guardian = [...otherRules(local, spaceId, id), { ...copy(rule), exemptRoleIds }];
    local.audit(spaceId, 'GUARDIAN_RULE_UPDATE', `saved Guardian rule ${name}`);
  },

  async deleteGuardianRule(spaceId, ruleId) {
    local.requireBase(spaceId, P.MANAGE_SPACE, 'Manage Space');
    local.db.guardian = otherRules(local, spaceId, ruleId);
    // Other operations here save through their audit entry or event. This one has neither, so it
    // has to save by itself.
    local.persist();
  },
});

function requireModerate(
  local: LocalSpaces,
  spaceId: string,
  userId: string,
  bit: PermissionBits,
  refusal: Phrase,
): void {
  const [actor, target] = [local.memberOf(spaceId), local.memberOf(spaceId, userId)];
  if (!canModerate(actor, target, bit, local.ctx(spaceId))) throw new SpacesError(refusal);
}

function shutOut(local: LocalSpaces, spaceId: string, userId: string): void {
  // Comes first, because it ends the person's voice state in the space and sets the new member
  // count that the space event carries.
  local.removeMember(spaceId, userId);
  local.announce({ type: 'member.remove', spaceId, userId });
  local.announce({ type: 'space.upsert', space: local.space(spaceId) });
}

/**
 * Deletes the messages, threads and forum posts that the person wrote since then. Threads with
 * messages by others stay.
 */
function purge(local: LocalSpaces, spaceId: string, userId: string, since: number): void {
  // A channel without an owner never matches, since its maker is undefined.
  const isGone = (makerId: string | undefined, createdAt: string) =>
    makerId === userId && Date.parse(createdAt) >= since;
  // Removing a channel puts a new array into the database, so this loop goes on over the old one
  // and skips nothing.
  for (const channel of local.channels(spaceId)) {
    const { id, type, ownerId, createdAt } = channel;
    removeMessages(local, id, (message) => isGone(message.authorId, message.createdAt));
    // Looks at what is left after the line above. A thread by the person goes only if it was
    // created within the period and is now empty; one that is older stays even when empty.
    if (!isThread(type) || !isGone(ownerId, createdAt) || local.messages(id).length > 0) continue;
    local.removeChannel(channel);
    local.announce({ type: 'channel.remove', spaceId, channelId: id });
  }
}

const copiesOf = <Row extends { spaceId: string }>(rows: Row[], spaceId: string): Row[] =>
  copy(rows.filter((row) => row.spaceId === spaceId));

/**
 * A ban stays if the space or the person differs. Comparing only the person would also lift their
 * bans in other spaces.
 */
const otherBans = (local: LocalSpaces, spaceId: string, userId: string) =>
  local.db.bans.filter((ban) => ban.spaceId !== spaceId || ban.userId !== userId);

const otherRules = (local: LocalSpaces, spaceId: string, ruleId: string) =>
  local.db.guardian.filter((rule) => rule.spaceId !== spaceId || rule.id !== ruleId);
