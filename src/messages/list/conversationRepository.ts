import { currentSession, isSignedIn } from '@/core/auth/session';
import { callProcedure, ROW_EXISTS, supabase } from '@/core/backend';
import { idsOfTries } from '@/core/idsOfTries';
import { slices } from '@/core/slices';
import type {
  ConversationMember,
  ConversationRecord,
  GroupRole,
  LastMessage,
  UserSummary,
} from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { previewBody, previewLine } from '../format/messagePreview';
import { messageRepository } from '../messageRepository';
import { computeStatus } from '../rules/deliveryStatus';
import { adoptTimers } from '../stored/chatTimer';
import { noticeReturn } from '../stored/deletionsCursor';
import { sortConversations } from './conversationRules';
import { applyDefaultDisappearing } from './defaultTimer';

export type ReportReason = 'spam' | 'harassment' | 'impersonation';

interface ProfileRow {
  id: string;
  username?: string | null;
  display_name?: string | null;
  avatar_reference?: string | null;
  about?: string | null;
}

interface MemberRow {
  user_id: string;
  role: GroupRole;
  joined_at: string;
  left_at: string | null;
  last_delivered_at: string | null;
  last_read_at: string | null;
  muted_until?: string | null;
  /** Null when this account may not see the profile. */
  profiles: ProfileRow | null;
}

interface ConversationRow {
  id: string;
  conversation_type: ConversationRecord['conversationType'];
  group_name: string | null;
  created_at: string;
  updated_at: string;
  timer_seconds: number;
  conversation_members: MemberRow[];
  /** The pin and archive marks of this account, if it has set any. */
  conversation_prefs: { pinned_at: string | null; archived_at: string | null }[];
}

const PROFILE_COLUMNS = 'id, username, display_name, avatar_reference, about';
/**
 * For another table here, add its `xmin` to `get_conversation_versions`. Otherwise its changes are
 * missed.
 */
const CONVERSATION_COLUMNS = `
  id, conversation_type, group_name, created_at, updated_at, timer_seconds,
  conversation_members (*, profiles (${PROFILE_COLUMNS})),
  conversation_prefs (pinned_at, archived_at)
`;
const PAGE_SIZE = 500;
/** The most ids in one request. They are part of its URL. */
const MAX_NAMED = 100;
export const MIN_SEARCH_LENGTH = 2;
/** PostgreSQL's code for an invalid id, for example from a link that was cut off. */
const NO_ID = '22P02';

/** The account's conversations and the people in them. */
export class ConversationRepository {
  readonly #withId = idsOfTries();

  /**
   * Returns the backend's current conversations, and loads only those that have changed. Throws
   * when the backend cannot be reached.
   *
   * @param shown the displayed list. For groups that were left, it has newer read marks of the
   * others than the stored list.
   */
  async getConversations(
    userId: string,
    shown: ConversationRecord[] = [],
  ): Promise<ConversationRecord[]> {
    const cached = await databaseService.getCachedConversations();
    // A new list without the stored one would lack the groups that were left.
    if (!cached) {
      // Throws the reason if the database could not be opened.
      await databaseService.db();
      throw new Error('The stored list of chats could not be read');
    }
    const current = cached.filter(({ hasLeft }) => !hasLeft);
    const p_sum = current.reduce((sum, { version = 1 }) => sum + version, 0);
    const versions = await callProcedure('get_conversation_versions', { p_sum });
    if (!isSignedIn(userId)) throw new Error('Not signed in');
    if (!versions) return this.withLocalState(cached, userId);
    const newest = (one: ConversationRecord) => shown.find(({ id }) => id === one.id) ?? one;
    const [changed, left] = await Promise.all([
      fetchChanged(userId, current, versions),
      keepLeft(cached.filter(({ id }) => !(id in versions)).map(newest)),
    ]);
    const conversations = await this.withLocalState([...changed, ...left], userId);
    if (!isSignedIn(userId)) throw new Error('Not signed in');
    await databaseService.saveConversations(conversations);
    return conversations;
  }

  /** The conversations as they were after the last successful load. */
  async getCachedConversations(userId: string): Promise<ConversationRecord[]> {
    return this.withLocalState((await databaseService.getCachedConversations()) ?? [], userId);
  }

  /**
   * Adds each conversation's last message and unread count from the stored messages, and sorts the
   * list. Groups that were left stay in the list until their messages are deleted.
   */
  async withLocalState(
    conversations: ConversationRecord[],
    userId: string,
  ): Promise<ConversationRecord[]> {
    // After a change of account, the open database belongs to the new one.
    if (!isSignedIn(userId)) return conversations;
    await takeOverReadMarks(conversations, userId);
    const [lastMessages, unreadCounts, stored] = await Promise.all([
      databaseService.getLastMessages(),
      databaseService.getUnreadCounts(),
      findStored(),
    ]);
    // If the database could not be read, the list stays as it is.
    if (!lastMessages || !stored) return conversations;
    return sortConversations(
      conversations
        .filter(({ id, hasLeft }) => !hasLeft || stored.has(id))
        .map((conversation) => {
          const message = lastMessages.get(conversation.id);
          return {
            ...conversation,
            unreadCount: unreadCounts.get(conversation.id) ?? 0,
            lastMessage: message && summaryOf(message, conversation, userId),
          };
        }),
    );
  }

  /**
   * Returns a conversation without its last message and unread count. Null when this account is not
   * a member and never was. Undefined when the backend cannot be reached and the conversation is
   * not stored here.
   */
  async getConversation(
    conversationId: string,
    userId: string,
    shown?: ConversationRecord,
  ): Promise<ConversationRecord | null | undefined> {
    const findCached = async () =>
      (await databaseService.getCachedConversations())?.filter(({ id }) => id === conversationId) ??
      [];
    try {
      const [found] = await fetchConversations(userId, [conversationId]);
      if (found) return found;
      const left = await keepLeft((await findCached()).map((cached) => shown ?? cached));
      return left[0] ?? null;
    } catch (error) {
      if ((error as { code?: string }).code === NO_ID) return null;
      return (await findCached())[0];
    }
  }

  /** Returns the time of the pin. */
  async setPinned(conversationId: string, pinned: boolean): Promise<string | null> {
    const { data } = await supabase
      .rpc('pin_conversation', { p_conversation_id: conversationId, p_pinned: pinned })
      .throwOnError();
    return data;
  }

  /** Returns the time of the archiving. */
  async setArchived(conversationId: string, archived: boolean): Promise<string | null> {
    const { data } = await supabase
      .rpc('archive_conversation', { p_conversation_id: conversationId, p_archived: archived })
      .throwOnError();
    return data;
  }

  /** Returns the existing chat with this person if there is one. */
  async createDirectConversation(otherUserId: string): Promise<string> {
    const { data: conversationId } = await supabase
      .rpc('create_direct_conversation', { p_other_user_id: otherUserId })
      .throwOnError();
    await applyDefaultDisappearing(conversationId);
    return conversationId;
  }

  async createGroupConversation(name: string, memberIds: string[]): Promise<string> {
    const group = { p_name: name, p_member_ids: memberIds };
    const conversationId = await this.#withId(group, (p_id) =>
      callProcedure('create_group_conversation', { ...group, p_id }),
    );
    await applyDefaultDisappearing(conversationId);
    return conversationId;
  }

  async leaveConversation(conversationId: string, userId: string): Promise<void> {
    await supabase
      .rpc('remove_group_member', { p_conversation_id: conversationId, p_user_id: userId })
      .throwOnError();
  }

  async searchUsers(query: string): Promise<UserSummary[]> {
    const wanted = query.trim();
    if (wanted.length < MIN_SEARCH_LENGTH) return [];
    const { data } = await supabase.rpc('search_profiles', { p_query: wanted }).throwOnError();
    return data.map(toUser);
  }

  async getProfile(userId: string): Promise<UserSummary | null> {
    const { data } = await supabase.rpc('get_profile', { p_user_id: userId }).maybeSingle();
    return data && toUser(data);
  }

  async blockUser(userId: string): Promise<void> {
    const { error } = await supabase.from('blocks').insert({ blocked_user_id: userId });
    if (error && error.code !== ROW_EXISTS) throw error;
  }

  async unblockUser(userId: string): Promise<void> {
    await supabase.from('blocks').delete().eq('blocked_user_id', userId).throwOnError();
  }

  async isBlocked(userId: string): Promise<boolean> {
    const { data } = await supabase
      .from('blocks')
      .select('blocked_user_id')
      .eq('blocked_user_id', userId)
      .maybeSingle();
    return data !== null;
  }

  async reportUser(
    userId: string,
    reason: ReportReason,
    conversationId: string | null = null,
  ): Promise<void> {
    await supabase
      .from('reports')
      .insert({ reported_user_id: userId, reason, conversation_id: conversationId })
      .throwOnError();
  }
}

export const conversationRepository = new ConversationRepository();

/** @param versions the current versions of all conversations, by id */
async function fetchChanged(
  userId: string,
  cached: ConversationRecord[],
  versions: Record<string, number>,
): Promise<ConversationRecord[]> {
  const kept = cached.filter(({ id, version }) => id in versions && versions[id] === version);
  const keptIds = new Set(kept.map(({ id }) => id));
  const changed = Object.keys(versions).filter((id) => !keptIds.has(id));
  if (changed.length === 0) return kept;
  const fetched = await fetchConversations(
    userId,
    changed.length > MAX_NAMED ? undefined : changed,
  );
  return [
    ...kept,
    ...fetched
      .filter(({ id }) => !keptIds.has(id))
      .map((conversation) => ({ ...conversation, version: versions[conversation.id] })),
  ];
}

/**
 * Returns the groups that this account has left. `gone` are conversations that the backend no
 * longer lists.
 */
async function keepLeft(gone: ConversationRecord[]): Promise<ConversationRecord[]> {
  const groups = gone.filter(({ conversationType }) => conversationType === 'group');
  const taken = await findTaken(groups.filter(({ hasLeft }) => !hasLeft));
  return groups.flatMap(({ version: _, members, formerNames, ...group }) => {
    if (taken.has(group.id)) return [];
    const names = Object.fromEntries(members.map(({ id, displayName }) => [id, displayName]));
    const marksAtLeaving = members.map(({ id, lastDeliveredAt, lastReadAt }) => ({
      id,
      lastDeliveredAt,
      lastReadAt,
    }));
    return {
      marksAtLeaving,
      ...group,
      members: [],
      formerNames: { ...formerNames, ...names },
      hasLeft: true,
    };
  });
}

/**
 * Returns the ids of chats that disappeared because of a block, of which nothing may be kept here.
 * They had two members, and the backend has no stay for them. It has none for a group that
 * everybody has left either, so the blocks are checked, too.
 */
async function findTaken(groups: ConversationRecord[]): Promise<Set<string>> {
  const taken = new Set<string>();
  const pairs = groups.filter(({ members }) => members.length === 2);
  for (const some of slices(pairs, MAX_NAMED / 2)) {
    const people = some.flatMap(({ members }) => members.map(({ id }) => id));
    const ids = some.map(({ id }) => id);
    const [blocks, stays] = await Promise.all([
      supabase
        .from('blocks')
        .select('blocked_user_id')
        .in('blocked_user_id', people)
        .throwOnError(),
      supabase
        .from('conversation_stays')
        .select('conversation_id')
        .in('conversation_id', ids)
        .throwOnError(),
    ]);
    const blocked = new Set(blocks.data.map(({ blocked_user_id }) => blocked_user_id));
    const left = new Set(stays.data.map(({ conversation_id }) => conversation_id));
    for (const { id, members } of some)
      if (!left.has(id) && members.some((member) => blocked.has(member.id))) taken.add(id);
  }
  return taken;
}

/**
 * Loads all conversations, or those with these ids. Throws after a change of account, because the
 * open database then belongs to the new one.
 */
async function fetchConversations(userId: string, ids?: string[]): Promise<ConversationRecord[]> {
  const rows: ConversationRow[] = [];
  let page: ConversationRow[];
  do {
    let query = supabase
      .from('conversations')
      .select(CONVERSATION_COLUMNS)
      .order('id')
      // The backend cuts off long lists, so current members come first.
      .order('left_at', { referencedTable: 'conversation_members', nullsFirst: true })
      .limit(PAGE_SIZE);
    if (ids) query = query.in('id', ids);
    const last = rows.at(-1);
    if (last) query = query.gt('id', last.id);
    const { data } = await query.throwOnError();
    page = data;
    rows.push(...page);
  } while (page.length === PAGE_SIZE);
  if (!isSignedIn(userId)) throw new Error('Not signed in');
  const timers = rows.map(({ id, timer_seconds, conversation_members: members }) => ({
    conversationId: id,
    seconds: timer_seconds,
    joinedAt: members.find((member) => member.user_id === userId)?.joined_at ?? '',
  }));
  await databaseService.safe('adoptTimers', undefined, (database) => adoptTimers(database, timers));
  const isBack = await databaseService.safe('noticeReturn', false, (database) =>
    noticeReturn(database, timers),
  );
  const session = currentSession();
  if (session?.userId !== userId) throw new Error('Not signed in');
  // If this fails, the next load of the list retries it.
  if (isBack) void messageRepository.syncDeletions(session).catch(() => {});
  return rows.map((row) => toConversation(row, userId));
}

function toConversation(row: ConversationRow, userId: string): ConversationRecord {
  const members = row.conversation_members.filter(({ left_at }) => !left_at).map(toMember);
  const former = row.conversation_members.filter(({ left_at }) => left_at).map(toMember);
  const own = row.conversation_members.find((member) => member.user_id === userId);
  const marks = row.conversation_prefs[0];
  return {
    id: row.id,
    conversationType: row.conversation_type,
    groupName: row.group_name,
    ...(row.conversation_type === 'direct' && {
      otherUser: members.find(({ id }) => id !== userId),
    }),
    members,
    formerNames: Object.fromEntries(former.map(({ id, displayName }) => [id, displayName])),
    unreadCount: 0,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    pinnedAt: marks?.pinned_at ?? null,
    archivedAt: marks?.archived_at ?? null,
    ...(own?.muted_until !== undefined && { mutedUntil: own.muted_until }),
  };
}

const toMember = (row: MemberRow): ConversationMember => ({
  ...toUser({ ...row.profiles, id: row.user_id }),
  role: row.role,
  lastDeliveredAt: row.last_delivered_at,
  lastReadAt: row.last_read_at,
});

const toUser = (row: ProfileRow): UserSummary => ({
  id: row.id,
  username: row.username ?? '',
  displayName: row.display_name || row.username || 'Unknown',
  avatarReference: row.avatar_reference ?? null,
  about: row.about ?? null,
});

function summaryOf(
  message: MessageRecord,
  { conversationType, members, marksAtLeaving = members }: ConversationRecord,
  userId: string,
): LastMessage {
  const isOwn = message.senderUserId === userId;
  return {
    content: previewBody(message),
    preview: previewLine(message, conversationType === 'group'),
    messageType: message.messageType,
    senderName: isOwn ? 'You' : message.senderName,
    createdAt: message.createdAt,
    isOwn,
    status: isOwn ? computeStatus(message, marksAtLeaving, userId) : undefined,
  };
}

/** The ids of the stored conversations. */
const findStored = (): Promise<Set<string> | null> =>
  databaseService.safe<Set<string> | null>('findStored', null, async (database) => {
    const rows = await database.all<{ id: string }>('SELECT id FROM conversations_cache');
    return new Set(rows.map(({ id }) => id));
  });

/** Marks messages as read here that were read on another device. */
async function takeOverReadMarks(
  conversations: ConversationRecord[],
  userId: string,
): Promise<void> {
  const readAt = conversations.map(({ id, members }) => [
    id,
    members.find((member) => member.id === userId)?.lastReadAt ?? '',
  ]);
  await databaseService.safe('takeOverReadMarks', 0, (database) =>
    database.run(
      `UPDATE messages SET is_read = 1
      FROM json_each(?) AS mark
      WHERE is_read = 0 AND conversation_id = mark.key AND created_at <= mark.value`,
      [JSON.stringify(Object.fromEntries(readAt))],
    ),
  );
}
