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
  /** Until the first load has ended. */
  isLoading: boolean;
  /** The backend could not be reached: the list is as it was then. */
  isOffline: boolean;
  /** New messages could not be stored, because the device has no room. */
  isDeviceFull: boolean;
  /** The conversation on the screen. */
  openConversationId: string | null;

  /** Never fails. With `sync`, also reads what all conversations have got since the last time. */
  load(options?: { sync?: boolean }): Promise<void>;
  /** Works the last messages and unread counts out anew. */
  refreshLocal(): Promise<void>;
  /** Takes over one of them as the backend has it now. */
  update(conversation: ConversationRecord): void;
  setOpenConversation(conversationId: string | null): void;
  /** The list changes at once, and back again when the backend refuses. */
  setPinned(conversationId: string, pinned: boolean): Promise<void>;
  setArchived(conversationId: string, archived: boolean): Promise<void>;
}

type Marks = Pick<ConversationRecord, 'pinnedAt' | 'archivedAt'>;

/** Of a timer. */
const LONGEST_WAIT_MS = 2 ** 31 - 1;
/** Doubled each time, so that a backend in trouble is not kept there. */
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

/** By which received messages are signed. */
export const memberNames = (conversation: ConversationRecord | null | undefined): MemberNames =>
  new Map([
    ...Object.entries(conversation?.formerNames ?? {}),
    ...(conversation?.members ?? []).map(({ id, displayName }) => [id, displayName] as const),
  ]);

/** As the person has set them, here or on another device. */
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

/** A new message brings a chat back from the archive, unless the person wants it to stay there. */
export async function unarchiveWhereDue(): Promise<void> {
  const session = realSession();
  const { archived } = splitArchived(useChatsStore.getState().conversations);
  const { keepArchived } = useChatPrefsStore.getState();
  if (!session || archived.length === 0 || keepArchived) return;
  const lastIncoming = await messagingStore.getLastIncomingTimes();
  for (const { id, archivedAt } of archived) {
    if (!isSignedIn(session.userId)) return;
    if (!shouldAutoUnarchive(archivedAt, lastIncoming.get(id), keepArchived)) continue;
    // The next message tries again.
    await changeMark(id, 'archivedAt', false).catch(() => {});
  }
}

/** A load that is to make up for a failure. */
let nextLoad: ReturnType<typeof setTimeout> | undefined;
let retryMs = FIRST_RETRY_MS;

/** What could not be read is read then: the backend tells only once that it is there. */
export function loadSoon(): void {
  nextLoad ??= setTimeout(() => {
    nextLoad = undefined;
    // Reset by a load that succeeds.
    retryMs = Math.min(2 * retryMs, LONGEST_RETRY_MS);
    void useChatsStore.getState().load();
  }, retryMs);
}

/** Tells whether the marks of a list that was asked for earlier are out of date. */
let markChanges = 0;

const newWork = () => ({
  loadList: coalesced(loadList),
  catchUp: coalesced(catchUp),
  refresh: coalesced(refresh),
  /** Conversations that were taken over one by one since the list was last asked for. */
  updatedIds: new Set<string>(),
});
/** New for each account: it does not wait for what the last one has left. */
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
    console.warn('[ChatsStore] not all could be read:', failures[0].message);
    loadSoon();
  } else {
    retryMs = FIRST_RETRY_MS;
    // Not waited for: it comes after what is being sent.
    messageRepository
      .resumeSending(session)
      .catch((error) => console.warn('[ChatsStore] sending not resumed:', error.message));
  }
  await useChatsStore.getState().refreshLocal();
  await unarchiveWhereDue();
}

/** When the next message disappears. */
let nextRefresh: ReturnType<typeof setTimeout> | undefined;
/** Expired messages are only hidden until the server's time is known. */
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
  // What else has changed meanwhile stays.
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
  // An answer of the server can move the time back or forth in between.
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

/** A list that was asked for earlier may lack a chat that is on the screen by now. */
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

/** The row of a record that stays the same is not drawn again. */
function keepUnchanged(conversations: ConversationRecord[]): ConversationRecord[] {
  const shown = new Map(useChatsStore.getState().conversations.map((one) => [one.id, one]));
  return conversations.map((conversation) => {
    const before = shown.get(conversation.id);
    return before && isEqual(before, conversation) ? before : conversation;
  });
}

const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
