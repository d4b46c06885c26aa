import { create } from 'zustand';
import {
  currentSession,
  isSignedIn,
  requireSession,
  type SessionSnapshot,
} from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import type { LiveTopic } from '@/core/liveTopic';
import { serverNow, wasClockSet } from '@/core/serverClock';
import { mayShowTyping } from '@/core/settings/settingsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { databaseService, type Unread } from '@/core/storage/databaseService';
import type { MessageRecord, SendOptions } from '@/core/storage/messageRecord';
import { userChannel } from '@/core/userChannel';
import { mediaRepository } from '@/media/mediaRepository';
import { isAppVisible, onAppVisible } from '@/platform/system/cover';
import { applyReaction, isVisiblePayload } from '../format/messageContent';
import type { MessagePayload } from '../format/payload';
import { toMillis } from '../format/times';
import { memberNames, useChatsStore } from '../list/chatsStore';
import { conversationRepository } from '../list/conversationRepository';
import {
  deleteForEveryone,
  editMessage,
  type Forwarded,
  forwardMessages,
  setStarred,
} from '../messageActions';
import { messageRepository } from '../messageRepository';
import { selfSync } from '../ownDevices/selfSync';
import { messagingStore } from '../stored/messagingStore';
import { joinConversationTopic, type Receipt, withReceipt } from './conversationTopic';
import {
  joined,
  type MessageWindow,
  withLater,
  withMessage,
  withNewestPage,
  withoutMessage,
  withResults,
} from './messageWindow';
import { playUiSound } from './uiSounds';

export interface ChatState extends MessageWindow {
  /** Includes the members and how far each has read. */
  conversation: ConversationRecord | null;
  /** The conversation does not exist, or this account is no longer in it. */
  isUnavailable: boolean;
  /** True until the first messages are loaded. */
  isLoading: boolean;
  isLoadingOlder: boolean;
  /**
   * People who are typing, by user id. The value is the time in milliseconds until which that is
   * shown.
   */
  typing: Record<string, number>;
  timerSeconds: number;
  /** The message to scroll to. */
  focusMessageId: string | null;
  /** The messages that the person missed before coming to the chat. */
  unread: Unread | null;
  /** `unread` of an earlier visit. It stays until more messages are missed. */
  earlierUnread: Unread | null;
  /** When the person came to the chat. Messages sent after that are read as they arrive. */
  cameAt: string;
}

interface MessagesState {
  /** All conversations that were opened, by id. */
  chats: Record<string, ChatState>;

  open(conversationId: string): Promise<void>;
  /** Keeps the messages, so that the conversation opens at once the next time. */
  close(conversationId: string): void;
  loadOlder(conversationId: string): Promise<void>;
  /** After a jump far back, loads the messages that follow. */
  loadNewer(conversationId: string): Promise<void>;
  /** False when the message is not on this device, or belongs to another conversation. */
  jumpTo(conversationId: string, messageId: string): Promise<boolean>;
  clearFocus(conversationId: string): void;

  /**
   * Returns the message, with the status "failed" if it could not be sent. `onStored` is called
   * once the message is stored and survives a restart of the app.
   */
  send(
    conversationId: string,
    payload: MessagePayload,
    options?: SendOptions & { onStored?: () => void },
  ): Promise<MessageRecord>;
  retry(message: MessageRecord): Promise<void>;
  /** Null removes the reaction. */
  react(message: MessageRecord, emoji: string | null): Promise<void>;
  edit(message: MessageRecord, text: string): Promise<void>;
  deleteMessage(message: MessageRecord, forEveryone: boolean): Promise<void>;
  forward(messages: MessageRecord[], conversationIds: string[]): Promise<Forwarded>;
  star(messages: MessageRecord[], starred: boolean): Promise<void>;
  sendTyping(conversationId: string, typing: boolean): void;

  markConversationRead(conversationId: string): Promise<void>;
  setTimer(conversationId: string, seconds: number): Promise<void>;
  setScreenProtection(conversationId: string, on: boolean): Promise<void>;
  /** Deletes the messages on this device only. */
  clearLocalHistory(conversationId: string): Promise<void>;

  /** Shows a message that is new or has changed. */
  upsert(conversationId: string, message: MessageRecord): void;
  remove(conversationId: string, messageId: string): void;
}

const TYPING_TTL_MS = 6000;
const RETRY_MS = 10_000;
/** Older messages play no sound, because they were missed while offline. */
const FRESH_MS = 10_000;

/** Later than any time. Until a chat has caught up, all messages that arrive count as missed. */
const CATCHING_UP = '9999';

const NOT_OPENED: ChatState = {
  conversation: null,
  isUnavailable: false,
  messages: [],
  hasMore: false,
  hasNewer: false,
  isLoading: true,
  isLoadingOlder: false,
  typing: {},
  timerSeconds: 0,
  focusMessageId: null,
  unread: null,
  earlierUnread: null,
  cameAt: CATCHING_UP,
};

/** Topics of the open conversations, by id. Null where the server would refuse a join. */
const conversationChannels = new Map<string, LiveTopic | null>();

/** Conversations that are being loaded. Collects receipts that the response may lack. */
const loads = new Set<{ conversationId: string; receipts: Receipt[] }>();

/** The conversation in which the person is typing. This is sent again when its topic is joined. */
let typingIn: string | null = null;

export const useMessagesStore = create<MessagesState>()((_, get) => ({
  chats: {},

  async open(conversationId) {
    const session = requireSession();
    useChatsStore.getState().setOpenConversation(conversationId);
    if (!conversationChannels.has(conversationId)) conversationChannels.set(conversationId, null);
    if (findConversation(conversationId)) joinTopic(session, conversationId);
    update(session, conversationId, ({ conversation }) => ({
      conversation: findConversation(conversationId) ?? conversation,
      isUnavailable: false,
      isLoading: true,
      typing: {},
      unread: null,
      cameAt: CATCHING_UP,
    }));

    await load(session, conversationId);
  },

  close(conversationId) {
    const { openConversationId, setOpenConversation, refreshLocal } = useChatsStore.getState();
    if (openConversationId === conversationId) setOpenConversation(null);
    conversationChannels.get(conversationId)?.leave();
    conversationChannels.delete(conversationId);
    if (typingIn === conversationId) typingIn = null;
    get().clearFocus(conversationId);
    void refreshLocal();
  },

  async loadOlder(conversationId) {
    const session = requireSession();
    const chat = get().chats[conversationId];
    if (!chat?.hasMore || chat.isLoadingOlder) return;
    const [oldest] = chat.messages;
    update(session, conversationId, () => ({ isLoadingOlder: true }));
    try {
      const names = memberNames(chat.conversation);
      const page = await messageRepository.loadPage(
        session,
        conversationId,
        names,
        oldest?.createdAt,
      );
      update(session, conversationId, ({ messages }) =>
        // Skips the page if the person has jumped elsewhere or cleared the chat.
        messages[0]?.id === oldest?.id
          ? { messages: joined(page.messages, messages), hasMore: page.hasMore }
          : {},
      );
    } finally {
      update(session, conversationId, () => ({ isLoadingOlder: false }));
    }
  },

  async loadNewer(conversationId) {
    const session = requireSession();
    const chat = get().chats[conversationId];
    const newest = chat?.messages.at(-1);
    if (!chat?.hasNewer || !newest) return;
    const names = memberNames(chat.conversation);
    const next = await messageRepository.loadNewerPage(
      session,
      conversationId,
      names,
      newest.createdAt,
    );
    update(session, conversationId, ({ messages }) =>
      messages.at(-1)?.id === newest.id
        ? { messages: joined(messages, next.messages), hasNewer: next.hasNewer }
        : {},
    );
  },

  async jumpTo(conversationId, messageId) {
    const session = requireSession();
    const isLoaded = get().chats[conversationId]?.messages.some(({ id }) => id === messageId);
    if (!isLoaded) {
      const message = await databaseService.getMessage(messageId);
      if (message?.conversationId !== conversationId || message.deletedAt) return false;
      const around = await messagingStore.getMessagesAround(conversationId, message.createdAt);
      if (!around.messages.some(({ id }) => id === messageId)) return false;
      update(session, conversationId, () => ({ ...around, hasMore: true, isLoading: false }));
    }
    if (get().chats[conversationId]?.focusMessageId === messageId) {
      // The list scrolls to the same message again only if the focus was cleared in between.
      get().clearFocus(conversationId);
      await new Promise((resolve) => setTimeout(resolve));
    }
    update(session, conversationId, () => ({ focusMessageId: messageId }));
    return true;
  },

  clearFocus(conversationId) {
    const session = currentSession();
    if (session) update(session, conversationId, () => ({ focusMessageId: null }));
  },

  async send(conversationId, payload, { onStored, ...options } = {}) {
    const session = requireSession();
    if (get().chats[conversationId]?.hasNewer) await showStored(session, conversationId);
    const show = (message: MessageRecord) => {
      place(session, message);
      onStored?.();
    };
    const message = await messageRepository.send(session, conversationId, payload, options, show);
    if (isVisiblePayload(payload)) {
      place(session, message);
      if (message.status !== 'failed') playUiSound('send');
    }
    refreshList();
    return message;
  },

  async retry(message) {
    const session = requireSession();
    const show = (changed: MessageRecord) => place(session, changed);
    const sent = await messageRepository.retry(session, message, show);
    if (sent) show(sent);
    refreshList();
  },

  async react(message, emoji) {
    const session = requireSession();
    const reactions = applyReaction(message.reactions, session.userId, emoji);
    place(session, { ...message, reactions });
    try {
      place(session, await messageRepository.react(session, message, emoji));
    } catch (error) {
      const stored = await databaseService.getMessage(message.id);
      if (stored) place(session, stored);
      throw error;
    }
  },

  async edit(message, text) {
    const session = requireSession();
    place(session, await editMessage(session, message, text));
    refreshList();
  },

  async deleteMessage(message, forEveryone) {
    const session = requireSession();
    const tombstone = forEveryone ? await deleteForEveryone(session, message) : null;
    if (!forEveryone) await messageRepository.deleteForMe(session, message.id);
    if (tombstone) place(session, tombstone);
    else get().remove(message.conversationId, message.id);
    refreshList();
  },

  async forward(messages, conversationIds) {
    const result = await forwardMessages(
      requireSession(),
      messages,
      conversationIds,
      (conversationId, payload, mediaId, localUri) =>
        get().send(conversationId, payload, { mediaId, localUri }),
    );
    refreshList();
    return result;
  },

  async star(messages, starred) {
    await setStarred(requireSession(), messages, starred);
    const shown = messages.filter(({ revokedAt }) => !revokedAt);
    showStars(new Map(shown.map(({ id }) => [id, starred])));
  },

  sendTyping(conversationId, typing) {
    typingIn = typing ? conversationId : null;
    const session = currentSession();
    if (session && mayShowTyping())
      conversationChannels
        .get(conversationId)
        ?.broadcast('typing', { userId: session.userId, typing });
  },

  async markConversationRead(conversationId) {
    requireSession();
    await databaseService.markConversationRead(conversationId);
    await announceRead(conversationId);
  },

  async setTimer(conversationId, seconds) {
    const session = requireSession();
    update(session, conversationId, () => ({ timerSeconds: seconds }));
    try {
      await messageRepository.setDisappearingTimer(session, conversationId, seconds, (notice) =>
        place(session, notice),
      );
      refreshList();
    } finally {
      await showTimer(session, conversationId);
    }
  },

  async setScreenProtection(conversationId, on) {
    const session = requireSession();
    await messageRepository.setScreenProtection(session, conversationId, on, (notice) =>
      place(session, notice),
    );
    refreshList();
  },

  async clearLocalHistory(conversationId) {
    const session = requireSession();
    const media = await messagingStore.getMedia(conversationId);
    await databaseService.clearConversation(conversationId);
    update(session, conversationId, () => ({ messages: [], hasMore: false, hasNewer: false }));
    void mediaRepository.sweepCache(media);
    refreshList();
  },

  upsert(conversationId, message) {
    update(requireSession(), conversationId, (chat) => ({ messages: withMessage(chat, message) }));
  },

  remove(conversationId, messageId) {
    update(requireSession(), conversationId, ({ messages }) => ({
      messages: withoutMessage(messages, messageId),
    }));
  },
}));

/** Called at sign-out, so that nothing of the account stays on a screen. */
export function closeAllConversationChannels(): void {
  for (const topic of conversationChannels.values()) topic?.leave();
  conversationChannels.clear();
  typingIn = null;
  useMessagesStore.setState({ chats: {} });
}

onSignedOut(closeAllConversationChannels);

messageRepository.onReceived((conversationId, results) => {
  const session = currentSession();
  if (!session || !useMessagesStore.getState().chats[conversationId]) return;
  update(session, conversationId, (chat) => ({ messages: withResults(chat, results) }));

  const messages = results.flatMap((result) => (result.kind === 'message' ? result.message : []));
  if (messages.some(({ messageType }) => messageType === 'system'))
    void showTimer(session, conversationId);
  const incoming = messages.filter(({ isOwn }) => !isOwn);
  if (incoming.length === 0 || !isOnScreen(conversationId)) return;
  if (incoming.some(isFresh)) playUiSound('receive');
  void markRead(conversationId);
});

// Somebody may have added the person again, or removed them before the topic was joined.
userChannel.on('chats.changed', () => {
  const session = currentSession();
  for (const conversationId of conversationChannels.keys())
    if (session) void loadConversation(session, conversationId);
});

selfSync.onStarsChanged((items) => showStars(new Map(items.map(({ id, s }) => [id, s]))));

// The chat list also changes when a message expires.
useChatsStore.subscribe(() => {
  const session = currentSession();
  // Until the backend's first response, the device's clock is good enough to hide messages, unless
  // it was changed.
  if (!session || (wasClockSet() && !session.isDemo)) return;
  const now = nowIso();
  for (const [conversationId, { messages }] of Object.entries(useMessagesStore.getState().chats)) {
    const expired = messages.filter(({ expiresAt }) => expiresAt && expiresAt <= now);
    if (expired.length > 0)
      update(session, conversationId, () => ({
        messages: expired.reduce((left, { id }) => withoutMessage(left, id), messages),
      }));
  }
});

/** Called when the person returns to the open chat. */
export function readOpenChat(): void {
  const session = currentSession();
  const { openConversationId } = useChatsStore.getState();
  if (!session || !openConversationId || !isOnScreen(openConversationId)) return;
  update(session, openConversationId, ({ unread, cameAt }) => ({
    earlierUnread: unread,
    cameAt: cameAt === CATCHING_UP ? cameAt : nowIso(),
  }));
  void markRead(openConversationId);
}
onAppVisible(readOpenChat);

async function load(session: SessionSnapshot, conversationId: string): Promise<void> {
  const { getState } = useMessagesStore;
  try {
    // The person may read the stored messages and leave before a slow connection brings the rest.
    const wasUnread = isOnScreen(conversationId) && takeUnread(session, conversationId);
    await showStored(session, conversationId);
    if (await wasUnread) void announceRead(conversationId);

    if (!findConversation(conversationId)) await loadConversation(session, conversationId);
    if (getState().chats[conversationId]?.isUnavailable) return;
    const names = memberNames(getState().chats[conversationId]?.conversation);
    const page = await messageRepository.loadPage(session, conversationId, names);
    update(session, conversationId, (chat) => ({
      ...(!hasJumped(chat) && withNewestPage(chat, page)),
      isLoading: false,
    }));
    await markRead(conversationId);
    update(session, conversationId, () => ({ cameAt: nowIso() }));
  } catch (error) {
    setTimeout(() => loadAgain(session, conversationId), RETRY_MS);
    throw error;
  }
}

/**
 * Retries while an empty chat is open, because there may be storage space or a connection again.
 */
function loadAgain(session: SessionSnapshot, conversationId: string): void {
  const isWaiting = useMessagesStore.getState().chats[conversationId]?.isLoading;
  if (isWaiting && isSignedIn(session.userId) && conversationChannels.has(conversationId))
    load(session, conversationId).catch(() => {});
}

/** Does nothing after a change of account, because the chats of the old one are gone. */
function update(
  { userId }: SessionSnapshot,
  conversationId: string,
  change: (chat: ChatState) => Partial<ChatState>,
): void {
  if (!isSignedIn(userId)) return;
  useMessagesStore.setState(({ chats }) => {
    const chat = chats[conversationId] ?? NOT_OPENED;
    return { chats: { ...chats, [conversationId]: { ...chat, ...change(chat) } } };
  });
}

const place = (session: SessionSnapshot, message: MessageRecord): void =>
  update(session, message.conversationId, (chat) => ({ messages: withMessage(chat, message) }));

function joinTopic(session: SessionSnapshot, conversationId: string): void {
  if (session.isDemo || conversationChannels.get(conversationId) !== null) return;
  if (findConversation(conversationId)?.hasLeft) return;
  const topic = joinConversationTopic(conversationId, {
    onJoin() {
      if (typingIn === conversationId) useMessagesStore.getState().sendTyping(conversationId, true);
      void loadConversation(session, conversationId);
    },
    onMembersChanged: () => loadConversation(session, conversationId),
    onReceipt(receipt) {
      // The account's own devices synchronize what it has read.
      if (receipt.userId === session.userId) return;
      for (const load of loads)
        if (load.conversationId === conversationId) load.receipts.push(receipt);
      const { conversation } = useMessagesStore.getState().chats[conversationId] ?? {};
      if (conversation) showConversation(session, withReceipt(conversation, receipt));
    },
    onTyping(userId, typing) {
      if (userId === session.userId) return;
      update(session, conversationId, ({ typing: { [userId]: _, ...others } }) => ({
        typing: typing ? { ...others, [userId]: Date.now() + TYPING_TTL_MS } : others,
      }));
    },
  });
  conversationChannels.set(conversationId, topic);
}

async function loadConversation(session: SessionSnapshot, conversationId: string): Promise<void> {
  if (session.isDemo) return;
  const load = { conversationId, receipts: [] as Receipt[] };
  loads.add(load);
  const answer = await conversationRepository
    .getConversation(conversationId, session.userId, findConversation(conversationId))
    .finally(() => loads.delete(load));
  const conversation = answer && load.receipts.reduce(withReceipt, answer);
  if (!isSignedIn(session.userId)) return;
  if (conversation === null || conversation?.hasLeft) {
    conversationChannels.get(conversationId)?.leave();
    if (conversationChannels.has(conversationId)) conversationChannels.set(conversationId, null);
  }
  if (conversation === null)
    return update(session, conversationId, () => ({ conversation, isUnavailable: true }));
  if (conversation) showConversation(session, conversation);
  joinTopic(session, conversationId);
  if (!conversation) return;
  await showTimer(session, conversationId);
}

/** Updates the open chat and the chat list, because both show ticks. */
function showConversation(session: SessionSnapshot, conversation: ConversationRecord): void {
  if (!isSignedIn(session.userId)) return;
  update(session, conversation.id, () => ({ conversation, isUnavailable: false }));
  useChatsStore.getState().update(conversation);
}

/** Shows the newest messages that are stored on this device. */
async function showStored(session: SessionSnapshot, conversationId: string): Promise<void> {
  const stored = await databaseService.getMessages(conversationId);
  update(session, conversationId, ({ messages }) => ({
    messages: withLater(stored, messages),
    hasMore: stored.length > 0,
    hasNewer: false,
    isLoading: stored.length === 0,
    // Otherwise the list would scroll to this message when it is loaded again.
    focusMessageId: null,
  }));
  await showTimer(session, conversationId);
}

async function showTimer(session: SessionSnapshot, conversationId: string): Promise<void> {
  const timerSeconds = await databaseService.getDisappearingTimer(conversationId);
  update(session, conversationId, () => ({ timerSeconds }));
}

/** Updates the loaded messages. `stars` has the new states by message id. */
function showStars(stars: Map<string, boolean>): void {
  useMessagesStore.setState(({ chats }) => ({
    chats: Object.fromEntries(
      Object.entries(chats).map(([id, chat]) => [
        id,
        chat.messages.some((message) => stars.has(message.id))
          ? { ...chat, messages: chat.messages.map((message) => withStar(message, stars)) }
          : chat,
      ]),
    ),
  }));
}

function withStar(message: MessageRecord, stars: Map<string, boolean>): MessageRecord {
  const isStarred = stars.get(message.id);
  return isStarred === undefined ? message : { ...message, starred: isStarred || undefined };
}

async function markRead(conversationId: string): Promise<void> {
  const session = currentSession();
  if (!session || !isOnScreen(conversationId)) return;
  await takeUnread(session, conversationId);
  await announceRead(conversationId);
}

/** Marks the stored messages as read. Returns whether any was unread. */
async function takeUnread(session: SessionSnapshot, conversationId: string): Promise<boolean> {
  const more = await databaseService.takeUnread(conversationId);
  if (!more) return false;
  update(session, conversationId, ({ unread, earlierUnread, cameAt }) => {
    if (more.since > cameAt) return {};
    if (!unread || unread === earlierUnread) return { unread: more };
    // Missed messages can arrive in several parts, the oldest first.
    return { unread: { ...unread, count: unread.count + more.count } };
  });
  return true;
}

async function announceRead(conversationId: string): Promise<void> {
  await Promise.all([
    messageRepository.markReceipt(conversationId, 'read'),
    useChatsStore.getState().refreshLocal(),
  ]);
}

export const isOnScreen = (conversationId: string): boolean =>
  isAppVisible() && useChatsStore.getState().openConversationId === conversationId;

const nowIso = (): string => new Date(serverNow()).toISOString();

const isFresh = ({ createdAt }: MessageRecord): boolean =>
  serverNow() - toMillis(createdAt) < FRESH_MS;

/** `hasNewer` stays true after a jump far back, even if the message has lost its focus. */
const hasJumped = ({ messages, hasNewer, focusMessageId }: ChatState): boolean =>
  hasNewer || messages.some(({ id }) => id === focusMessageId);

const findConversation = (conversationId: string): ConversationRecord | undefined =>
  useChatsStore.getState().conversations.find(({ id }) => id === conversationId);

const refreshList = (): void => void useChatsStore.getState().refreshLocal();
