/*
 * Compares the time of two everyday actions with a baseline each: opening a very long chat against
 * a short one, and refreshing the chat list against the database queries for last messages and
 * unread counts. All data is written to the database before the comparison that needs it.
 */
import { useAuthStore } from '@/core/auth/authStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import { type BenchRow, compare } from '../../../test/bench';
import { useChatsStore } from '../list/chatsStore';
import { after, messageWith } from '../message.fixture';
import { useMessagesStore } from './openChatStore';

const CHATS = 300;

export async function bench(): Promise<BenchRow[]> {
  useAuthStore.getState().loginAsDemo();
  await fill('few', 100);
  await fill('many', 100_000);
  const { open, close } = useMessagesStore.getState();
  // Closing after each open lets every round begin with a closed chat.
  const show = async (chat: string) => {
    await open(chat);
    close(chat);
  };
  const opening = await compare(
    'open a chat with 100,000 messages to one with 100',
    1.5,
    () => show('few'),
    () => show('many'),
  );
  const conversations = Array.from({ length: CHATS }, (_, i) => conversation(`chat ${i}`));
  // The 100,100 messages from above are still stored, so these queries work on a database of more
  // than 106,000 messages.
  for (const { id } of conversations) await fill(id, 20);
  await databaseService.saveConversations(conversations);
  // Puts the chats into the store before its refresh is compared.
  await useChatsStore.getState().load();
  const listing = await compare(
    `work out a list of ${CHATS} chats`,
    2,
    async () => {
      await databaseService.getLastMessages();
      await databaseService.getUnreadCounts();
    },
    () => useChatsStore.getState().refreshLocal(),
    60,
  );
  return [opening, listing];
}

/**
 * The chat is part of each id, so chats do not overwrite each other's messages. Every second
 * message is from somebody else: 10 of 20 in a listed chat.
 */
const fill = (chat: string, count: number) =>
  databaseService.saveMessages(
    Array.from({ length: count }, (_, i) =>
      messageWith({
        id: `${chat} ${i}`,
        conversationId: chat,
        createdAt: after(i * 1000),
        isOwn: i % 2 === 0,
      }),
    ),
  );

const conversation = (id: string): ConversationRecord => ({
  id,
  conversationType: 'group',
  groupName: id,
  members: Array.from({ length: 10 }, (_, i) => ({
    id: `${i}`,
    username: `${i}`,
    displayName: `Somebody ${i}`,
    avatarReference: null,
    about: null,
    role: 'member',
    lastDeliveredAt: null,
    lastReadAt: null,
  })),
  unreadCount: 0,
  createdAt: after(0),
  updatedAt: after(0),
  pinnedAt: null,
  archivedAt: null,
});
