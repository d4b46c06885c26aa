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
  /** Null when the backend does not show it. */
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
  /** The marks of this account, if it has set any. */
  conversation_prefs: { pinned_at: string | null; archived_at: string | null }[];
}

const PROFILE_COLUMNS = 'id, username, display_name, avatar_reference, about';
/** Another table here needs its `xmin` in `get_conversation_versions`, or its changes are not seen. */
const CONVERSATION_COLUMNS = `
  id, conversation_type, group_name, created_at, updated_at, timer_seconds,
  conversation_members (*, profiles (${PROFILE_COLUMNS})),
  conversation_prefs (pinned_at, archived_at)
`;
const PAGE_SIZE = 500;
/** Ids stand in the address of a request. */
const MAX_NAMED = 100;
export const MIN_SEARCH_LENGTH = 2;
/** Links are sometimes cut off. */
const NO_ID = '22P02';

/** The account's conversations and the people in them. */
export class ConversationRepository {
  readonly #withId = idsOfTries();

  /**
   * As the backend has them now; only what has changed is loaded. Fails when it cannot be reached.
   *
   * @param shown tells more of groups that were left than the stored list: how far others had read
   */
  async getConversations(
    userId: string,
    shown: ConversationRecord[] = [],
  ): Promise<ConversationRecord[]> {
    const cached = await databaseService.getCachedConversations();
    // Otherwise the new list would lack the groups that were left.
    if (!cached) {
      // Fails with the reason if the database did not open.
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

  /** As they were when the backend was last asked. */
  async getCachedConversations(userId: string): Promise<ConversationRecord[]> {
    return this.withLocalState((await databaseService.getCachedConversations()) ?? [], userId);
  }

  /**
   * With what the stored messages tell: the last one, and how many are unread. Sorted. A group that
   * was left is there until its messages are deleted.
   */
  async withLocalState(
    conversations: ConversationRecord[],
    userId: string,
  ): Promise<ConversationRecord[]> {
    // By now, the open database may be that of another account.
    if (!isSignedIn(userId)) return conversations;
    await takeOverReadMarks(conversations, userId);
    const [lastMessages, unreadCounts, stored] = await Promise.all([
      databaseService.getLastMessages(),
      databaseService.getUnreadCounts(),
      findStored(),
    ]);
    // After a failure, the list stays as it is.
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
   * Without local state. Null when this account is not a member and never was; undefined when the
   * backend could not be asked and this device does not know it.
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

  /** Gives the time of the pin. */
  async setPinned(conversationId: string, pinned: boolean): Promise<string | null> {
    const { data } = await supabase
      .rpc('pin_conversation', { p_conversation_id: conversationId, p_pinned: pinned })
      .throwOnError();
    return data;
  }

  /** Gives the time of the archiving. */
  async setArchived(conversationId: string, archived: boolean): Promise<string | null> {
    const { data } = await supabase
      .rpc('archive_conversation', { p_conversation_id: conversationId, p_archived: archived })
      .throwOnError();
    return data;
  }

  /** Also finds the one that there is already. */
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

/** @param versions of all conversations that there are now, by id */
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

/** Of conversations that are gone from the account, the groups that it has left, as they are now. */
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
 * Those that a block has taken away, of which nothing is to stay. They had two members, and the
 * backend knows nothing more of them; nor does it of a group that everybody has left.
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

/** All of them, or only these. Another account has its own database, so its answer is not for us. */
async function fetchConversations(userId: string, ids?: string[]): Promise<ConversationRecord[]> {
  const rows: ConversationRow[] = [];
  let page: ConversationRow[];
  do {
    let query = supabase
      .from('conversations')
      .select(CONVERSATION_COLUMNS)
      .order('id')
      // The backend cuts long lists off: who is still there comes first.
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
  // After a failure, the next load of the list does it.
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

/** The ids of the stored list. */
const findStored = (): Promise<Set<string> | null> =>
  databaseService.safe<Set<string> | null>('findStored', null, async (database) => {
    const rows = await database.all<{ id: string }>('SELECT id FROM conversations_cache');
    return new Set(rows.map(({ id }) => id));
  });

/** What was read on another device is read here, too. */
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
