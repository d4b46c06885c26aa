/*
 * Translates between the backend's rows, with their snake_case names and nullable columns, and the
 * types that the app uses for groups. Most reads select from tables and most changes call a stored
 * procedure, so each change is a single request. The answers pass through the mapping functions at
 * the end, which replace missing values with defaults. The class keeps no state, so its methods
 * can be called in any order, and failed table reads throw instead of returning null.
 */
import type { Answer } from '@schema';
import { callProcedure, supabase } from '@/core/backend';
import { serverNow } from '@/core/serverClock';
import type { GroupRole, UserSummary } from '@/core/storage/conversationRecord';
import { type GroupEvent, parseGroupEvent } from './groupEvents';
import { DEFAULT_GROUP_SETTINGS, type GroupSettings } from './groupSettings';
import { expiryFromNow, type GroupInvite, type InviteStatus } from './inviteLinks';
import { pictureOf } from './picture';

export interface GroupDetails {
  /** Id of the group's conversation. */
  id: string;
  name: string;
  createdAt: string;
  settings: GroupSettings;
  /** Former members are not included. */
  members: GroupMember[];
  community: { id: string; isAnnouncements: boolean } | null;
}

export interface GroupMember extends UserSummary {
  role: GroupRole;
  joinedAt: string;
}

/** What an invite link shows before the person joins. */
export interface GroupInvitePreview {
  /**
   * Also 'invalid' if the backend returns no row for the token. The nullable fields are null then,
   * and the three flags are false.
   */
  status: InviteStatus | 'valid';
  conversationId: string | null;
  groupName: string | null;
  description: string | null;
  avatarData: string | null;
  memberCount: number | null;
  requiresApproval: boolean;
  isMember: boolean;
  hasPendingRequest: boolean;
}

export interface GroupJoinResult {
  status: InviteStatus;
  /** Set once the person is a member. */
  conversationId: string | null;
  /** Set while the person waits for an admin's approval. */
  requestId: string | null;
}

export interface GroupJoinRequest {
  id: string;
  conversationId: string;
  userId: string;
  via: 'invite' | 'community';
  status: string;
  createdAt: string;
  /**
   * Null if the request came without a profile, so a screen needs a text of its own for that case.
   */
  user: Pick<UserSummary, 'id' | 'username' | 'displayName'> | null;
}

/** Missing fields are not changed. */
export interface GroupInfoChange {
  name?: string;
  /** An empty text removes the description. */
  description?: string;
  avatarData?: string;
  /**
   * Needed because a missing avatarData already means that the photo stays as it is.
   */
  clearAvatar?: boolean;
}

/**
 * The store derives its list of permissions from these keys. A new key must also be sent in
 * setPermissions, or switching it has no effect.
 */
export type GroupPermissionsChange = Partial<
  Pick<GroupSettings, 'onlyAdminsSend' | 'onlyAdminsEditInfo' | 'joinApprovalRequired'>
>;

export interface InviteOptions {
  /** Null means that the link never expires. */
  expiresInSeconds: number | null;
  /** Null means that any number of people can use the link. */
  maxUses: number | null;
  requiresApproval: boolean;
}

/**
 * The flags can be null. mapSettings decides what null means for each of them, so other code
 * shouldn't read these rows directly.
 */
interface SettingsRow {
  description: string | null;
  avatar_data: string | null;
  only_admins_send: boolean | null;
  only_admins_edit_info: boolean | null;
  join_approval_required: boolean | null;
  deleted_at: string | null;
}

interface ProfileRow {
  id: string;
  username: string | null;
  display_name: string | null;
  avatar_reference: string | null;
  about: string | null;
}

interface MemberRow {
  user_id: string;
  role: GroupRole;
  joined_at: string;
  profiles: ProfileRow | null;
}

/**
 * The result of DETAILS_COLUMNS. Both must change together, because the names and the nesting of
 * the selected columns become the fields here.
 */
interface GroupRow {
  id: string;
  group_name: string | null;
  created_at: string;
  group_settings: SettingsRow | null;
  community_groups: { community_id: string; is_announcements: boolean } | null;
  conversation_members: MemberRow[];
}

interface RequestRow {
  id: string;
  conversation_id: string;
  user_id: string;
  via: GroupJoinRequest['via'];
  status: string;
  created_at: string;
  profiles: Pick<ProfileRow, 'id' | 'username' | 'display_name'> | null;
}

/**
 * Shared by getSettings and DETAILS_COLUMNS, so that both deliver all the fields mapSettings
 * reads. It must be defined before the text that includes it.
 */
const SETTINGS_COLUMNS =
  'description, avatar_data, only_admins_send, only_admins_edit_info, join_approval_required, deleted_at';
/**
 * The parentheses embed rows of related tables, so the group, its settings, community, members and
 * their profiles arrive in one request.
 */
const DETAILS_COLUMNS = `
  id, group_name, created_at,
  group_settings (${SETTINGS_COLUMNS}),
  community_groups (community_id, is_announcements),
  conversation_members (
    user_id, role, joined_at,
    profiles (id, username, display_name, avatar_reference, about)
  )
`;
/**
 * Names the foreign key to follow, so that the embedded profile is the one of the person who asks
 * to join.
 */
const REQUEST_COLUMNS = `
  id, conversation_id, user_id, via, status, created_at,
  profiles!group_join_requests_user_id_fkey (id, username, display_name)
`;
/**
 * Two foreign keys lead from an event to profiles. Each is named explicitly and gets an alias,
 * otherwise the API couldn't tell the actor from the target.
 */
const EVENT_COLUMNS = `
  id, conversation_id, actor_id, target_id, event_type, details, created_at,
  actor:profiles!group_events_actor_id_fkey(display_name),
  target:profiles!group_events_target_id_fkey(display_name)
`;
/**
 * The most events that one call of fetchEvents loads.
 */
const MAX_EVENTS = 200;

/**
 * Reads and changes what the backend stores about groups, except their messages. A group has the id
 * of its conversation.
 */
export class GroupRepository {
  /** Returns null if the person is not a member. */
  async getDetails(conversationId: string): Promise<GroupDetails | null> {
    // The filter on left_at only shortens the embedded list of members and doesn't remove the
    // conversation itself. The filter on the type makes the id of any other kind of conversation
    // give null, like an unknown id. maybeSingle turns zero rows into null, while throwOnError
    // turns a failed request into an exception, so callers can tell the two apart.
    const { data } = await supabase
      .from('conversations')
      .select(DETAILS_COLUMNS)
      .eq('id', conversationId)
      .eq('conversation_type', 'group')
      // The API cuts off rows after the first thousand, which could all be former members.
      .is('conversation_members.left_at', null)
      .maybeSingle()
      .throwOnError();
    return data && mapDetails(data);
  }

  /**
   * Returns null if there is no row that the person can read. This differs from getDetails, where
   * a group without a settings row gets the default settings.
   */
  async getSettings(conversationId: string): Promise<GroupSettings | null> {
    const { data } = await supabase
      .from('group_settings')
      .select(SETTINGS_COLUMNS)
      .eq('conversation_id', conversationId)
      .maybeSingle()
      .throwOnError();
    return data && mapSettings(data);
  }

  /**
   * Sends null for each field that should stay as it is. Since ?? only replaces null and
   * undefined, an empty description is still sent as an empty text and doesn't turn into "no
   * change".
   */
  async updateInfo(conversationId: string, change: GroupInfoChange): Promise<void> {
    await callProcedure('update_group_info', {
      p_conversation_id: conversationId,
      p_name: change.name ?? null,
      p_description: change.description ?? null,
      p_avatar_data: change.avatarData ?? null,
      p_clear_avatar: change.clearAvatar ?? false,
    });
  }

  /**
   * The ?? matters here, because false is a real value. With ||, switching a permission off would
   * send null, which means "no change". For example, { onlyAdminsSend: false } sends false for
   * that permission and null for the two others.
   */
  async setPermissions(conversationId: string, change: GroupPermissionsChange): Promise<void> {
    await callProcedure('set_group_permissions', {
      p_conversation_id: conversationId,
      p_only_admins_send: change.onlyAdminsSend ?? null,
      p_only_admins_edit_info: change.onlyAdminsEditInfo ?? null,
      p_join_approval_required: change.joinApprovalRequired ?? null,
    });
  }

  async addMembers(conversationId: string, memberIds: string[]): Promise<void> {
    await callProcedure('add_group_members', {
      p_conversation_id: conversationId,
      p_member_ids: memberIds,
    });
  }

  async removeMember(conversationId: string, userId: string): Promise<void> {
    await callProcedure('remove_group_member', {
      p_conversation_id: conversationId,
      p_user_id: userId,
    });
  }

  async setRole(conversationId: string, userId: string, role: GroupRole): Promise<void> {
    await callProcedure('set_group_member_role', {
      p_conversation_id: conversationId,
      p_user_id: userId,
      p_role: role,
    });
  }

  async transferOwnership(conversationId: string, newOwnerId: string): Promise<void> {
    await callProcedure('transfer_group_ownership', {
      p_conversation_id: conversationId,
      p_new_owner_id: newOwnerId,
    });
  }

  async leave(conversationId: string): Promise<void> {
    await callProcedure('leave_group', { p_conversation_id: conversationId });
  }

  /** Deletes the group for everybody. Members can still read its chat, but no longer write. */
  async deleteGroup(conversationId: string): Promise<void> {
    await callProcedure('delete_group', { p_conversation_id: conversationId });
  }

  /** Includes links that no longer work. The newest first. */
  async listInvites(conversationId: string): Promise<GroupInvite[]> {
    const rows = await callProcedure('list_group_invites', {
      p_conversation_id: conversationId,
    });
    return rows.map(mapInvite);
  }

  /**
   * The duration becomes a point in time before it is sent. It is counted from serverNow() and not
   * from the device's own clock, which may be wrong.
   */
  async createInvite(conversationId: string, options: InviteOptions): Promise<GroupInvite> {
    const row = await callProcedure('create_group_invite', {
      p_conversation_id: conversationId,
      p_expires_at: expiryFromNow(options.expiresInSeconds, serverNow()),
      p_max_uses: options.maxUses,
      p_requires_approval: options.requiresApproval,
    });
    return mapInvite(row);
  }

  async revokeInvite(inviteId: string): Promise<void> {
    await callProcedure('revoke_group_invite', { p_invite_id: inviteId });
  }

  /**
   * Doesn't throw for an unknown token, but returns the status 'invalid', so a screen can show
   * every outcome in the same way. memberCount stays null when it is unknown, because 0 would look
   * like an empty group.
   */
  async previewInvite(token: string): Promise<GroupInvitePreview> {
    const row = await callProcedure('preview_group_invite', { p_token: token });
    return {
      status: row?.status ?? 'invalid',
      conversationId: row?.conversation_id ?? null,
      groupName: row?.group_name ?? null,
      description: row?.description ?? null,
      avatarData: pictureOf(row?.avatar_data),
      memberCount: row?.member_count ?? null,
      requiresApproval: row?.requires_approval === true,
      isMember: row?.is_member === true,
      hasPendingRequest: row?.has_pending_request === true,
    };
  }

  /**
   * The status tells what happened. If the link requires approval, it is 'requested' and requestId
   * is set, which cancelRequest and decideRequest take. An unknown token gives 'invalid' and no
   * exception.
   */
  async joinViaInvite(token: string): Promise<GroupJoinResult> {
    const row = await callProcedure('join_group_via_invite', { p_token: token });
    return {
      status: row?.status ?? 'invalid',
      conversationId: row?.conversation_id ?? null,
      requestId: row?.request_id ?? null,
    };
  }

  /** Only admins can read the requests. The oldest first. */
  async listPendingRequests(conversationId: string): Promise<GroupJoinRequest[]> {
    // Requests that were already decided are left out by the status, so an approved request
    // disappears from the next result.
    const { data } = await supabase
      .from('group_join_requests')
      .select(REQUEST_COLUMNS)
      .eq('conversation_id', conversationId)
      .eq('status', 'pending')
      .order('created_at')
      .throwOnError();
    return data.map(mapRequest);
  }

  /**
   * Approving and denying are separate procedures with the same parameter.
   */
  async decideRequest(requestId: string, approve: boolean): Promise<void> {
    await callProcedure(approve ? 'approve_group_join_request' : 'deny_group_join_request', {
      p_request_id: requestId,
    });
  }

  /** Called by the person who wants to join. */
  async cancelRequest(requestId: string): Promise<void> {
    await callProcedure('cancel_group_join_request', { p_request_id: requestId });
  }

  /** Loads the newest events, or the newest ones after a time. They are sorted from old to new. */
  async fetchEvents(conversationId: string, after?: string): Promise<GroupEvent[]> {
    const events = supabase
      .from('group_events')
      .select(EVENT_COLUMNS)
      .eq('conversation_id', conversationId);
    // The newest come first here so that the limit cuts off the oldest. With 250 matching events,
    // the 200 newest are loaded and the 50 oldest are dropped; an ascending order would drop the
    // newest. An event at exactly the time `after` is not loaded again.
    const { data } = await (after ? events.gt('created_at', after) : events)
      .order('created_at', { ascending: false })
      .limit(MAX_EVENTS)
      .throwOnError();
    // Rows that parseGroupEvent can't use become an empty list, which flatMap removes, so the
    // result can be shorter than the number of loaded rows. The reversal restores the order from
    // old to new.
    return data.flatMap((row) => parseGroupEvent(row) ?? []).reverse();
  }
}

export const groupRepository = new GroupRepository();

/**
 * An empty name is replaced just like a missing one, so the name always has a text to show. The
 * community stays null for a group that belongs to none.
 */
function mapDetails(row: GroupRow): GroupDetails {
  const community = row.community_groups;
  return {
    id: row.id,
    name: row.group_name || 'Group',
    createdAt: row.created_at,
    settings: mapSettings(row.group_settings),
    members: row.conversation_members.map(mapMember),
    community: community && {
      id: community.community_id,
      isAnnouncements: community.is_announcements,
    },
  };
}

/**
 * A null flag gets the same value as in DEFAULT_GROUP_SETTINGS. That is why onlyAdminsEditInfo is
 * compared with false: null must give true there, but false for the two other flags. Without a
 * row, the defaults are copied, so that a caller who changes the result doesn't change the shared
 * constant.
 */
export const mapSettings = (row: SettingsRow | null): GroupSettings =>
  row
    ? {
        description: row.description,
        avatarData: pictureOf(row.avatar_data),
        onlyAdminsSend: row.only_admins_send === true,
        onlyAdminsEditInfo: row.only_admins_edit_info !== false,
        joinApprovalRequired: row.join_approval_required === true,
        deletedAt: row.deleted_at,
      }
    : { ...DEFAULT_GROUP_SETTINGS };

/**
 * Members without a profile stay in the list. The name falls back from the display name to the
 * username and then to 'Unknown', and || also skips empty texts: a display name of null with the
 * username 'bela' gives 'bela'.
 */
const mapMember = ({
  user_id: id,
  role,
  joined_at: joinedAt,
  profiles,
}: MemberRow): GroupMember => ({
  id,
  username: profiles?.username ?? '',
  displayName: profiles?.display_name || profiles?.username || 'Unknown',
  avatarReference: profiles?.avatar_reference ?? null,
  about: profiles?.about ?? null,
  role,
  joinedAt,
});

/**
 * Used for new links as well as for listed ones. A missing count of uses becomes 0, but maxUses
 * stays null, because null means that there is no limit.
 */
export const mapInvite = (row: Answer<'list_group_invites'>[number]): GroupInvite => ({
  id: row.id,
  conversationId: row.conversation_id,
  token: row.token,
  createdAt: row.created_at,
  expiresAt: row.expires_at,
  maxUses: row.max_uses,
  uses: row.uses ?? 0,
  requiresApproval: row.requires_approval === true,
  revokedAt: row.revoked_at,
});

/**
 * Unlike mapMember, this keeps a missing profile as null instead of inventing a name. If the
 * profile has neither a display name nor a username, the display name is empty.
 */
const mapRequest = ({ profiles, ...row }: RequestRow): GroupJoinRequest => ({
  id: row.id,
  conversationId: row.conversation_id,
  userId: row.user_id,
  via: row.via,
  status: row.status,
  createdAt: row.created_at,
  user: profiles && {
    id: profiles.id,
    username: profiles.username ?? '',
    displayName: profiles.display_name || profiles.username || '',
  },
});
