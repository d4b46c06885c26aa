/*
 * Decides whether the person may send to a channel and which mentions take effect. The `require`
 * functions, `passSlowmode` and `guardianCheck` throw a SpacesError to refuse, whereas
 * `allowedMentions` quietly drops what is not permitted. Two of them also write: `passSlowmode`
 * stores the time of the attempt and `guardianCheck` adds an audit entry, so calling them just to
 * test has effects.
 */
import { isThread, type SpaceChannel } from '../../model/channel';
import { findBrokenRule } from '../../model/guardian';
import { parseMentions } from '../../model/markup';
import type { SpaceMessage } from '../../model/message';
import { isTimedOut } from '../../model/permissionRules';
import { has, P } from '../../model/permissions';
import { SpacesError } from '../refusals';
import type { LocalSpaces } from './localSpaces';

export function requireAccess(local: LocalSpaces, channel: SpaceChannel): void {
  if (!local.may(channel, P.VIEW_CHANNEL))
    throw new SpacesError('You do not have access to this channel.');
}

export function amTimedOut(local: LocalSpaces, { spaceId }: SpaceChannel): boolean {
  const member = local.memberOf(spaceId);
  // Somebody who is not a member counts as not timed out. Membership has to be checked elsewhere.
  return member !== undefined && isTimedOut(member);
}

export function requireNoTimeout(local: LocalSpaces, channel: SpaceChannel): void {
  if (amTimedOut(local, channel))
    throw new SpacesError('You are timed out and can’t send messages right now.');
}

/**
 * Threads have a permission of their own, so SEND_MESSAGES does not count there. A locked thread
 * asks for MANAGE_THREADS on top of it. A category takes no messages, whatever the permissions
 * are.
 */
export function requireSending(local: LocalSpaces, channel: SpaceChannel): void {
  if (isThread(channel.type)) {
    if (!local.may(channel, P.SEND_MESSAGES_IN_THREADS))
      throw new SpacesError('You can’t send messages in threads here.');
    if (channel.locked && !local.may(channel, P.MANAGE_THREADS))
      throw new SpacesError('This thread is locked.');
  } else if (channel.type === 'category' || !local.may(channel, P.SEND_MESSAGES))
    throw new SpacesError('You do not have permission to send messages in this channel.');
}

/** Also starts the next waiting time, even if Guardian refuses the message afterwards. */
export function passSlowmode(local: LocalSpaces, channel: SpaceChannel): void {
  const isExempt = local.may(channel, P.BYPASS_SLOWMODE) || local.may(channel, P.MANAGE_MESSAGES);
  if (!channel.slowmodeSec || isExempt) return;
  const key = `${channel.id}:${local.me}`;
  // Without an earlier time the sum starts at 0 and is far below the current time, so the first
  // message passes. With a slowmode of 10 seconds and a last message 7.5 seconds ago, 2500 ms are
  // left, which rounds up to 3.
  const leftMs = (local.db.slowmode[key] ?? 0) + channel.slowmodeSec * 1000 - Date.now();
  if (leftMs > 0)
    throw new SpacesError('Slowmode is on. Wait {{seconds}}s.', {
      seconds: Math.ceil(leftMs / 1000),
    });
  // Reached only when the wait is over, so a refused attempt doesn't prolong it.
  local.db.slowmode[key] = Date.now();
}

export function guardianCheck(local: LocalSpaces, channel: SpaceChannel, text: string): void {
  const { spaceId } = channel;
  if (has(local.basePerms(spaceId), P.ADMINISTRATOR)) return;
  const rules = local.db.guardian.filter((rule) => rule.spaceId === spaceId);
  const rule = findBrokenRule(rules, local.findMember(spaceId).roleIds, text);
  if (!rule) return;
  const summary = `Guardian blocked a message in #${channel.name} (rule: ${rule.name})`;
  // Written before the throw, as nothing after it would run.
  local.audit(spaceId, 'GUARDIAN_BLOCK', summary);
  throw new SpacesError('🛡️ Blocked by Guardian: “{{rule}}”.', { rule: rule.name });
}

/** The mentions in the text that the person may make here. The text itself stays unchanged. */
export function allowedMentions(
  local: LocalSpaces,
  channel: SpaceChannel,
  text: string,
): Pick<SpaceMessage, 'mentions' | 'mentionRoles' | 'mentionEveryone'> {
  const { users, roles, everyone } = parseMentions(text);
  const mayMentionAll = local.may(channel, P.MENTION_EVERYONE);
  // With MENTION_EVERYONE all roles of the space can be mentioned, otherwise only those marked as
  // mentionable.
  const open = local
    .roles(channel.spaceId)
    .filter(({ mentionable }) => mentionable || mayMentionAll);
  return {
    mentions: users.filter((userId) => local.memberOf(channel.spaceId, userId)),
    mentionRoles: roles.filter((roleId) => open.some(({ id }) => id === roleId)),
    mentionEveryone: everyone && mayMentionAll,
  };
}
