/*
 * Maps the app's calls for read states, notification settings, invites and moderation to stored
 * procedures and table queries. Changes go through procedures, while the lists of settings,
 * invites, bans, audit entries and guardian rules are read straight from their tables and
 * converted to the app's field names. Those queries use throwOnError, so a failure rejects instead
 * of looking like an empty list. Only the invite operations need the hosted spaces, because
 * joining a space must also add it there.
 */
import type { Answer } from '@schema';
import { allRows } from '@/core/allRows';
import { callProcedure, supabase } from '@/core/backend';
import { INVITE_LINKS } from '../../model/guardian';
import { inviteCodeOf, type SpaceInvite } from '../../model/invite';
import type { InviteOperations, ModerationOperations, ReadingOperations } from '../spacesBackend';
import type { HostedSpaces } from './hostedSpaces';
import { isoTime } from './wire';

const MOST_AUDIT_ENTRIES = 200;

export const readingOperations: ReadingOperations = {
  ackChannel: (channelId, messageId) =>
    callProcedure('space_ack_channel', { p_channel: channelId, p_message: messageId }),

  getReadStates: () => callProcedure('space_get_read_states'),

  async getNotificationSettings() {
    const { data } = await supabase.from('space_notification_settings').select().throwOnError();
    return data.map((row) => ({
      spaceId: row.space_id,
      channelId: row.channel_id,
      level: row.level,
      mutedUntil: row.muted_until && isoTime(row.muted_until),
    }));
  },

  // Fields that are left out are sent as null, so the procedure can't tell a missing level or mute
  // time from one that was set to null on purpose.
  setNotificationSetting: ({ spaceId, channelId = null, level = null, mutedUntil = null }) =>
    callProcedure('space_set_notification', {
      p_space: spaceId,
      p_channel: channelId,
      p_level: level,
      p_muted_until: mutedUntil,
    }),
};

export const inviteOperations = (hosted: HostedSpaces): InviteOperations => ({
  createInvite: async (spaceId, { channelId = null, maxUses, maxAgeSec }) =>
    toInvite(
      await callProcedure('space_create_invite', {
        p_space: spaceId,
        p_channel: channelId,
        p_max_uses: maxUses,
        p_max_age: maxAgeSec,
      }),
    ),

  async listInvites(spaceId) {
    // Pages are fetched by separate range requests. Ordering by code as well breaks ties between
    // invites created at the same time, which could otherwise be repeated or skipped at a page
    // boundary.
    const rows = await allRows((from, to) =>
      supabase
        .from('space_invites')
        .select()
        .eq('space_id', spaceId)
        .order('created_at', { ascending: false })
        .order('code')
        .range(from, to)
        .throwOnError(),
    );
    return rows.map(toInvite);
  },

  revokeInvite: (code) => callProcedure('space_revoke_invite', { p_code: code }),

  previewInvite: (codeOrLink) =>
    callProcedure('space_preview_invite', { p_code: inviteCodeOf(codeOrLink) }),

  // Accepts a bare code or a whole link. If the procedure rejects, addSpace is not reached and the
  // hosted spaces stay as they were.
  acceptInvite: async (codeOrLink) =>
    hosted.addSpace(
      await callProcedure('space_accept_invite', { p_code: inviteCodeOf(codeOrLink) }),
    ),

  listDiscoverable: (query = '') => callProcedure('space_list_discoverable', { p_query: query }),

  joinDiscoverable: async (spaceId) =>
    hosted.addSpace(await callProcedure('space_join_discoverable', { p_space: spaceId })),
});

/**
 * Converts both the answer of space_create_invite and the rows of the space_invites table, so the
 * two must keep the same columns.
 */
const toInvite = (row: Answer<'space_create_invite'>): SpaceInvite => ({
  code: row.code,
  spaceId: row.space_id,
  channelId: row.channel_id,
  inviterId: row.inviter_id,
  maxUses: row.max_uses,
  uses: row.uses,
  maxAgeSec: row.max_age_sec,
  createdAt: isoTime(row.created_at),
});

export const moderationOperations: ModerationOperations = {
  // A missing reason becomes null, because JSON drops undefined properties and the argument would
  // then be absent.
  kickMember: (spaceId, userId, reason) =>
    callProcedure('space_kick_member', {
      p_space: spaceId,
      p_user: userId,
      p_reason: reason ?? null,
    }),

  banMember: (spaceId, userId, { reason, purgeSeconds = 0 }) =>
    callProcedure('space_ban_member', {
      p_space: spaceId,
      p_user: userId,
      p_reason: reason ?? null,
      p_purge_seconds: purgeSeconds,
    }),

  unbanMember: (spaceId, userId) =>
    callProcedure('space_unban_member', { p_space: spaceId, p_user: userId }),

  async listBans(spaceId) {
    // The user id breaks ties between bans of the same moment, which keeps the pages free of gaps
    // and repeats.
    const rows = await allRows((from, to) =>
      supabase
        .from('space_bans')
        .select()
        .eq('space_id', spaceId)
        .order('created_at', { ascending: false })
        .order('user_id')
        .range(from, to)
        .throwOnError(),
    );
    return rows.map((row) => ({
      spaceId,
      userId: row.user_id,
      reason: row.reason,
      bannedBy: row.banned_by,
      createdAt: isoTime(row.created_at),
    }));
  },

  timeoutMember: (spaceId, userId, until, reason) =>
    callProcedure('space_timeout_member', {
      p_space: spaceId,
      p_user: userId,
      p_until: until,
      p_reason: reason ?? null,
    }),

  // Makes one limited query instead of paging. With 250 entries, the newest 200 are returned and
  // the oldest 50 are left out.
  async listAuditLog(spaceId) {
    const { data } = await supabase
      .from('space_audit_log')
      .select()
      .eq('space_id', spaceId)
      .order('created_at', { ascending: false })
      .limit(MOST_AUDIT_ENTRIES)
      .throwOnError();
    return data.map((row) => ({
      id: row.id,
      spaceId,
      actorId: row.actor_id,
      action: row.action,
      summary: row.summary,
      targetId: row.target_id,
      reason: row.reason,
      createdAt: isoTime(row.created_at),
    }));
  },

  async listGuardianRules(spaceId) {
    const { data } = await supabase
      .from('space_guardian_rules')
      .select()
      .eq('space_id', spaceId)
      .order('saved_at')
      .throwOnError();
    // When mention_limit is null, the spread adds nothing and the rule has no mentionLimit
    // property at all. A limit of 0 is kept, because only null is tested.
    return data.map((row) => ({
      id: row.id,
      spaceId,
      name: row.name,
      kind: row.kind,
      keywords: row.keywords,
      ...(row.mention_limit !== null && { mentionLimit: row.mention_limit }),
      enabled: row.enabled,
      exemptRoleIds: row.exempt_role_ids,
    }));
  },

  // The invite link patterns go along with each saved rule, whatever its kind. They come after the
  // spread, so they replace any inviteLinks that the rule itself carries.
  saveGuardianRule: (rule) =>
    callProcedure('space_save_guardian_rule', { p_rule: { ...rule, inviteLinks: INVITE_LINKS } }),

  deleteGuardianRule: (spaceId, ruleId) =>
    callProcedure('space_delete_guardian_rule', { p_space: spaceId, p_rule: ruleId }),
};
