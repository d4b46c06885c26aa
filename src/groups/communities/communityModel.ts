import type { ConversationRecord, GroupRole } from '@/core/storage/conversationRecord';
import { isAdminRole } from '../groupRules';

/** A community as its members see it. They are the members of its announcements chat. */
export interface CommunitySummary {
  id: string;
  name: string;
  description: string | null;
  avatarData: string | null;
  announcementsConversationId: string;
  memberCount: number;
  /** Not counting the announcements chat. */
  groupCount: number;
  myRole: GroupRole;
}

export interface CommunityGroup {
  conversationId: string;
  name: string;
  avatarData: string | null;
  memberCount: number;
  isAnnouncements: boolean;
  isMember: boolean;
  joinApprovalRequired: boolean;
  hasPendingRequest: boolean;
}

export interface CommunityMember {
  userId: string;
  username: string;
  displayName: string;
  role: GroupRole;
}

/** The action that a community's screen offers for a group. */
export function communityGroupAction(
  group: CommunityGroup,
): 'open' | 'requested' | 'request' | 'join' {
  if (group.isMember) return 'open';
  if (group.hasPendingRequest) return 'requested';
  return group.joinApprovalRequired ? 'request' : 'join';
}

/** The groups that the person administers and that are not in this community. */
export const linkableGroups = (
  conversations: ConversationRecord[],
  linked: CommunityGroup[],
  userId?: string,
): ConversationRecord[] =>
  conversations.filter(
    ({ id, members }) =>
      isAdminRole(members.find((member) => member.id === userId)?.role) &&
      !linked.some(({ conversationId }) => conversationId === id),
  );
