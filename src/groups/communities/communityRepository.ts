/*
 * Translates between the app and the backend's procedures for communities. Arguments go out under
 * the procedures' `p_` names, and rows come back as the camel-case models, with pictures passed
 * through `pictureOf`. It keeps no loaded data; that is the store's task. The two methods that
 * create something get the new id through a shared helper, which is the only state here.
 */
import type { Answer } from '@schema';
import { callProcedure } from '@/core/backend';
import { idsOfTries } from '@/core/idsOfTries';
import type { GroupRole } from '@/core/storage/conversationRecord';
import type { GroupInfoChange } from '../groupRepository';
import type { InviteStatus } from '../inviteLinks';
import { pictureOf } from '../picture';
import type { CommunityGroup, CommunityMember, CommunitySummary } from './communityModel';

/** The backend checks all permissions. Methods throw when it refuses. */
export class CommunityRepository {
  /**
   * Supplies `p_id` for both creating methods. It receives the request's contents without the id,
   * and a callback that adds the id and makes the call.
   */
  readonly #withId = idsOfTries();

  async mine(): Promise<CommunitySummary[]> {
    return (await callProcedure('my_communities')).map(mapSummary);
  }

  /** Returns null if the person is not a member. */
  async details(communityId: string): Promise<CommunitySummary | null> {
    // The procedure answers with an array. If it is empty, `row` is undefined and the result is
    // null.
    const [row] = await callProcedure('get_community_details', { p_community_id: communityId });
    return row ? mapSummary(row) : null;
  }

  /** Includes the announcements chat. */
  async groups(communityId: string): Promise<CommunityGroup[]> {
    const rows = await callProcedure('get_community_groups', { p_community_id: communityId });
    return rows.map((row) => ({
      conversationId: row.conversation_id,
      name: row.group_name,
      avatarData: pictureOf(row.avatar_data),
      memberCount: row.member_count,
      isAnnouncements: row.is_announcements,
      isMember: row.is_member,
      joinApprovalRequired: row.join_approval_required,
      hasPendingRequest: row.has_pending_request,
    }));
  }

  /** Only admins may read the list of members. */
  async members(communityId: string): Promise<CommunityMember[]> {
    const rows = await callProcedure('list_community_members', { p_community_id: communityId });
    // The name falls back with `||`, so an empty display name is skipped as well as a null one: ""
    // with the username "asha" gives "asha", and "Unknown" appears only if both are missing. A
    // null username becomes "", which `atName` and `facts` then leave out of the member's row.
    return rows.map((row) => ({
      userId: row.user_id,
      username: row.username ?? '',
      displayName: row.display_name || row.username || 'Unknown',
      role: row.role,
    }));
  }

  /** Returns the id of the new community. */
  create(name: string, description: string | null): Promise<string> {
    // Serves both as the contents given to the id helper and as the arguments of the call, so the
    // two can't differ.
    const community = { p_name: name, p_description: description };
    return this.#withId(community, (p_id) =>
      callProcedure('create_community', { ...community, p_id }),
    );
  }

  /**
   * Fields missing from the change are sent as null, and `clearAvatar` as false. For example, a
   * change with only `avatarData` sends null for the name and description. An empty string isn't
   * replaced, because `??` reacts only to null and undefined.
   */
  async update(communityId: string, change: GroupInfoChange): Promise<void> {
    await callProcedure('update_community', {
      p_community_id: communityId,
      p_name: change.name ?? null,
      p_description: change.description ?? null,
      p_avatar_data: change.avatarData ?? null,
      p_clear_avatar: change.clearAvatar ?? false,
    });
  }

  async remove(communityId: string): Promise<void> {
    await callProcedure('delete_community', { p_community_id: communityId });
  }

  /** The group's members become members of the community. */
  async linkGroup(communityId: string, conversationId: string): Promise<void> {
    await callProcedure('link_group_to_community', {
      p_community_id: communityId,
      p_conversation_id: conversationId,
    });
  }

  async unlinkGroup(communityId: string, conversationId: string): Promise<void> {
    await callProcedure('unlink_group_from_community', {
      p_community_id: communityId,
      p_conversation_id: conversationId,
    });
  }

  /** Returns the id of the new group's conversation. */
  createGroup(communityId: string, name: string): Promise<string> {
    // Groups created from here start without a description, since only a name is asked for.
    const group = { p_community_id: communityId, p_name: name, p_description: null };
    return this.#withId(group, (p_id) =>
      callProcedure('create_community_group', { ...group, p_id }),
    );
  }

  /**
   * A null answer becomes "invalid" instead of an error, so the store's `joinGroup` still reloads
   * the community and hands that status to its caller.
   */
  async joinGroup(communityId: string, conversationId: string): Promise<InviteStatus> {
    const status = await callProcedure('join_community_group', {
      p_community_id: communityId,
      p_conversation_id: conversationId,
    });
    return status ?? 'invalid';
  }

  async setRole(communityId: string, userId: string, role: GroupRole): Promise<void> {
    await callProcedure('set_community_member_role', {
      p_community_id: communityId,
      p_user_id: userId,
      p_role: role,
    });
  }

  async removeMember(communityId: string, userId: string): Promise<void> {
    await callProcedure('remove_community_member', {
      p_community_id: communityId,
      p_user_id: userId,
    });
  }

  async leave(communityId: string): Promise<void> {
    await callProcedure('leave_community', { p_community_id: communityId });
  }
}

/**
 * One shared instance, so that all callers use the same id helper.
 */
export const communityRepository = new CommunityRepository();

/**
 * Typed by the rows of `my_communities` but also used for those of `get_community_details`, so
 * both procedures have to return these columns.
 */
const mapSummary = (row: Answer<'my_communities'>[number]): CommunitySummary => ({
  id: row.id,
  name: row.name,
  description: row.description,
  avatarData: pictureOf(row.avatar_data),
  announcementsConversationId: row.announcements_conversation_id,
  memberCount: row.member_count,
  groupCount: row.group_count,
  myRole: row.my_role,
});
