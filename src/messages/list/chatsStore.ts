import { create } from 'zustand';
import { currentSession, isSignedIn, realSession } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { isDeviceFull } from '@/core/backend';
import { coalesced } from '@/core/coalesced';
import { optimistic } from '@/core/optimistic';
import { isServerTimeKnown, onServerTimeKnown, serverNow } from '@/core/serverClock';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import { storeWriter } from '@/core/storeWriter';
import { mediaRepository } from '@/media/mediaRepository';
import { toMillis } from '../format/times';
import { messageRepository } from '../messageRepository';
import { selfSync } from '../ownDevices/selfSync';
import type { MemberNames } from '../receiving/storeRows';
import { messagingStore } from '../stored/messagingStore';
import { conversationRepository } from './conversationRepository';
import {
  canPin,
  shouldAutoUnarchive,
  sortConversations,
  splitArchived,
  totalUnread,
} from './conversationRules';
import { seedDemoData } from './demoContent';

interface ChatsState {
  /** In the order in which they are shown. */
  conversations: ConversationRecord[];
  /** True until the first load has ended. */
  isLoading: boolean;
  /** The last load failed, so the list shows older data. */
  isOffline: boolean;
  /** New messages could not be stored, because the device's storage is full. */
  isDeviceFull: boolean;
  /** The id of the chat on the screen. */
  openConversationId: string | null;

  /**
   * Loads the list, and never throws. With `sync` (the default), also loads new messages of all
   * chats.
   */
  load(options?: { sync?: boolean }): Promise<void>;
  /** Computes the last messages and unread counts again from the stored messages. */
  refreshLocal(): Promise<void>;
  /** Adds or replaces a conversation that was just loaded from the backend. */
  update(conversation: ConversationRecord): void;
  setOpenConversation(conversationId: string | null): void;
  /** Changes the list at once, and reverts it if the backend refuses. */
  setPinned(conversationId: string, pinned: boolean): Promise<void>;
  setArchived(conversationId: string, archived: boolean): Promise<void>;
}

type Marks = Pick<ConversationRecord, 'pinnedAt' | 'archivedAt'>;

/** The longest delay that `setTimeout` supports. */
const LONGEST_WAIT_MS = 2 ** 31 - 1;
/** Doubled after each failure, so that retries don't overload a backend in trouble. */
const FIRST_RETRY_MS = 5000;
const LONGEST_RETRY_MS = 5 * 60_000;

export const useChatsStore = create<ChatsState>()((set, get) => ({
  conversations: [],
  isLoading: true,
  isOffline: false,
  isDeviceFull: false,
  openConversationId: null,

  async load({ sync = true } = {}) {
    await work.loadList();
    if (sync && !get().isOffline) await work.catchUp();
  },

  refreshLocal: () => work.refresh(),

  update(conversation) {
    const shown = find(conversation.id);
    const others = get().conversations.filter((other) => other !== shown);
    const { pinnedAt, archivedAt, unreadCount, lastMessage } = shown ?? conversation;
    const updated = {
      ...conversation,
      pinnedAt,
      archivedAt,
      unreadCount,
      lastMessage,
      version: undefined,
    };
    set({ conversations: sortConversations([...others, updated]) });
    work.updatedIds.add(conversation.id);
    void work.refresh();
  },

  setOpenConversation: (openConversationId) => set({ openConversationId }),

  async setPinned(conversationId, pinned) {
    const verdict = canPin(get().conversations, conversationId);
    if (pinned && !verdict.ok) throw new Error(verdict.reason);
    await changeMark(conversationId, 'pinnedAt', pinned);
  },

  setArchived: (conversationId, archived) => changeMark(conversationId, 'archivedAt', archived),
}));

const beginWriting = storeWriter(useChatsStore);

/** For the badge of the chats tab. */
export const useTotalUnread = (): number =>
  useChatsStore(({ conversations }) => totalUnread(conversations));

/** Sender names for received messages, also of former members. */
export const memberNames = (conversation: ConversationRecord | null | undefined): MemberNames =>
  new Map([
    ...Object.entries(conversation?.formerNames ?? {}),
    ...(conversation?.members ?? []).map(({ id, displayName }) => [id, displayName] as const),
  ]);

/** Shows and stores the pin and archive marks that were set here or on another device. */
export async function showMarks(
  conversationId: string,
  { pinnedAt, archivedAt }: Marks,
  write = beginWriting(),
): Promise<void> {
  if (!find(conversationId)) return;
  write(({ conversations }) => ({
    conversations: sortConversations(
      conversations.map((conversation) =>
        conversation.id === conversationId
          ? { ...conversation, pinnedAt, archivedAt, version: undefined }
          : conversation,
      ),
    ),
  }));
  markChanges++;
  await databaseService.saveConversations(useChatsStore.getState().conversations);
}

/** Unarchives chats that have new messages, unless the settings keep them archived. */
export async function unarchiveWhereDue(): Promise<void> {
  const session = realSession();
  const { archived } = splitArchived(useChatsStore.getState().conversations);
  const { keepArchived } = useChatPrefsStore.getState();
  if (!session || archived.length === 0 || keepArchived) return;
  const lastIncoming = await messagingStore.getLastIncomingTimes();
  for (const { id, archivedAt } of archived) {
    if (!isSignedIn(session.userId)) return;
    if (!shouldAutoUnarchive(archivedAt, lastIncoming.get(id), keepArchived)) continue;
    // Retried after the next message.
    await changeMark(id, 'archivedAt', false).catch(() => {});
  }
}

/** Timer for the load after a failure. */
let nextLoad: ReturnType<typeof setTimeout> | undefined;
let retryMs = FIRST_RETRY_MS;

/** Loads everything again after a failure, because the backend announces new data only once. */
export function loadSoon(): void {
  nextLoad ??= setTimeout(() => {
    nextLoad = undefined;
    // A successful load resets the delay.
    retryMs = Math.min(2 * retryMs, LONGEST_RETRY_MS);
    void useChatsStore.getState().load();
  }, retryMs);
}

/** Counts changes of marks. A list that was requested before the last change has outdated marks. */
let markChanges = 0;

const newWork = () => ({
  loadList: coalesced(loadList),
  catchUp: coalesced(catchUp),
  refresh: coalesced(refresh),
  /** Ids passed to `update` since the list was last requested. The response may lack them. */
  updatedIds: new Set<string>(),
});
/**
 * Replaced at sign-out, so that the next account doesn't wait for unfinished work of the last one.
 */
let work = newWork();
onSignedOut(() => {
  clearTimeout(nextRefresh);
  clearTimeout(nextLoad);
  nextLoad = undefined;
  isPurgeDue = false;
  work = newWork();
});

async function loadList(): Promise<void> {
  const session = currentSession();
  if (!session) return;
  const { userId, isDemo } = session;
  const write = beginWriting();

  if (isDemo) {
    await seedDemoData();
    await messageRepository.resumeSending(session);
  }
  if (useChatsStore.getState().conversations.length === 0) {
    const conversations = await conversationRepository.getCachedConversations(userId);
    if (conversations.length > 0) write(() => ({ conversations: withUpdated(conversations) }));
  }
  if (!isDemo)
    try {
      const changesBefore = markChanges;
      work.updatedIds.clear();
      const { conversations: shown } = useChatsStore.getState();
      const conversations = withUpdated(
        await conversationRepository.getConversations(userId, shown),
      );
      const isUpToDate = markChanges === changesBefore;
      write(() => ({
        conversations: keepUnchanged(isUpToDate ? conversations : withShownMarks(conversations)),
        isOffline: false,
      }));
    } catch (error) {
      const { message } = error as Error;
      console.warn('[ChatsStore] load failed, showing cached list:', message);
      write(() => ({ isOffline: true, isDeviceFull: isDeviceFull(error) }));
      loadSoon();
    }
  write(() => ({ isLoading: false }));
}

async function catchUp(): Promise<void> {
  const session = currentSession();
  if (!session || session.isDemo) return;
  const write = beginWriting();
  const joined = useChatsStore.getState().conversations.filter(({ hasLeft }) => !hasLeft);
  const outcomes = await Promise.allSettled([
    messageRepository.syncList(session, joined),
    messageRepository.syncDeletions(session),
    selfSync.pull(session),
  ]);
  if (!isSignedIn(session.userId)) return;
  const failures = outcomes.flatMap((one) => (one.status === 'rejected' ? one.reason : []));
  write(() => ({ isDeviceFull: failures.some(isDeviceFull) }));
  if (failures.length > 0) {
    console.warn('[ChatsStore] sync failed:', failures[0].message);
    loadSoon();
  } else {
    retryMs = FIRST_RETRY_MS;
    // Not awaited, because it waits for messages that are being sent.
    messageRepository
      .resumeSending(session)
      .catch((error) => console.warn('[ChatsStore] could not resume sending:', error.message));
  }
  await useChatsStore.getState().refreshLocal();
  await unarchiveWhereDue();
}

/** Timer for the moment when the next message expires. */
let nextRefresh: ReturnType<typeof setTimeout> | undefined;
/**
 * True while expired messages are only hidden. They are deleted once the server's time is known.
 */
let isPurgeDue = false;
onServerTimeKnown(() => {
  if (isPurgeDue) void useChatsStore.getState().refreshLocal();
});

async function refresh(): Promise<void> {
  const session = currentSession();
  if (!session) return;
  const expired = await messagingStore.getMedia();
  if (!isSignedIn(session.userId)) return;
  isPurgeDue = !session.isDemo && !isServerTimeKnown();
  if ((await databaseService.purgeExpired(session)) > 0) void mediaRepository.sweepCache(expired);
  const { conversations: before } = useChatsStore.getState();
  const refreshed = await conversationRepository.withLocalState(before, session.userId);
  if (!isSignedIn(session.userId)) return;
  const byId = new Map(refreshed.map((conversation) => [conversation.id, conversation]));
  const gone = new Set(before.map(({ id }) => id).filter((id) => !byId.has(id)));
  // Changes only these two fields, because others may have changed during the refresh.
  useChatsStore.setState(({ conversations }) => ({
    conversations: sortConversations(
      conversations.flatMap((conversation) => {
        if (gone.has(conversation.id)) return [];
        const { unreadCount, lastMessage } = byId.get(conversation.id) ?? conversation;
        const isSame =
          unreadCount === conversation.unreadCount &&
          isEqual(lastMessage, conversation.lastMessage);
        return isSame ? conversation : { ...conversation, unreadCount, lastMessage };
      }),
    ),
  }));

  for (const id of gone) {
    useChatPrefsStore.getState().forgetChat(id);
    void mediaRepository.forgetRecordings(id);
  }

  const nextExpiry = toMillis(await databaseService.getNextExpiry());
  clearTimeout(nextRefresh);
  if (Number.isNaN(nextExpiry) || !isSignedIn(session.userId)) return;
  // A response may have corrected the server's time since the purge, so the difference can be
  // negative.
  const wait = Math.max(0, Math.min(nextExpiry - serverNow(), LONGEST_WAIT_MS));
  nextRefresh = setTimeout(useChatsStore.getState().refreshLocal, wait);
}

/** A chat is pinned or archived, never both. */
async function changeMark(
  conversationId: string,
  mark: keyof Marks,
  isSet: boolean,
): Promise<void> {
  const session = currentSession();
  const before = find(conversationId);
  if (!session) return;
  const write = beginWriting();
  const at = isSet ? (before?.[mark] ?? new Date(serverNow()).toISOString()) : null;
  const wanted: Marks = {
    pinnedAt: isSet ? null : (before?.pinnedAt ?? null),
    archivedAt: isSet ? null : (before?.archivedAt ?? null),
    [mark]: at,
  };
  if (session.isDemo || before?.hasLeft) return showMarks(conversationId, wanted);

  const store = mark === 'pinnedAt' ? 'setPinned' : 'setArchived';
  return optimistic<Marks>({
    key: `marks ${conversationId}`,
    shown: before ?? wanted,
    wanted,
    show: (marks) => void showMarks(conversationId, marks, write),
    send: async () => ({
      ...wanted,
      [mark]: await conversationRepository[store](conversationId, isSet),
    }),
  });
}

const find = (conversationId: string): ConversationRecord | undefined =>
  useChatsStore.getState().conversations.find(({ id }) => id === conversationId);

/** Adds chats that `update` has stored since this list was requested. */
function withUpdated(conversations: ConversationRecord[]): ConversationRecord[] {
  const listed = new Set(conversations.map(({ id }) => id));
  const newer = [...work.updatedIds].flatMap((id) => (listed.has(id) ? [] : (find(id) ?? [])));
  return newer.length === 0 ? conversations : sortConversations([...conversations, ...newer]);
}

function withShownMarks(conversations: ConversationRecord[]): ConversationRecord[] {
  return sortConversations(
    conversations.map((conversation) => {
      const { pinnedAt, archivedAt } = find(conversation.id) ?? conversation;
      return { ...conversation, pinnedAt, archivedAt, version: undefined };
    }),
  );
}

/** Reuses records that have not changed, so that their rows are not rendered again. */
function keepUnchanged(conversations: ConversationRecord[]): ConversationRecord[] {
  const shown = new Map(useChatsStore.getState().conversations.map((one) => [one.id, one]));
  return conversations.map((conversation) => {
    const before = shown.get(conversation.id);
    return before && isEqual(before, conversation) ? before : conversation;
  });
}

const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
