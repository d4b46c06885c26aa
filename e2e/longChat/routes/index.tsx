import { useEffect, useState } from 'react';
import { Button, View } from 'react-native';
import { ChatThread } from '@/chat/openChat/ChatThread';
import { useAuthStore } from '@/core/auth/authStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import { extensionContent } from '@/messages/cards/extensionContent';
import type { CardPayload } from '@/messages/cards/extensionPayload';
import { useChatsStore } from '@/messages/list/chatsStore';
import { after, messageWith } from '@/messages/message.fixture';
import { useMessagesStore } from '@/messages/openChat/openChatStore';

const CHATS = { few: 20, many: 10_000, texts: 1000, cards: 1000 };

/** A page with one button for each chat of the demo account, which opens the chat. */
export default function LongChat() {
  const [shown, setShown] = useState<string | null>(null);
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    fill().then(() => setReady(true));
  }, []);
  if (!isReady) return null;
  return (
    <View style={{ height: '100%' }}>
      <View style={{ flexDirection: 'row' }}>
        {Object.keys(CHATS).map((chat) => (
          <Button key={chat} title={chat} onPress={() => setShown(chat)} />
        ))}
        <Button title="close" onPress={() => setShown(null)} />
        <Button title="load all" onPress={() => shown && loadAll(shown)} />
      </View>
      {shown && <ChatThread conversationId={shown} />}
    </View>
  );
}

async function fill() {
  useAuthStore.getState().loginAsDemo();
  await databaseService.saveConversations(Object.keys(CHATS).map(conversation));
  for (const [chat, count] of Object.entries(CHATS))
    await databaseService.saveMessages(
      Array.from({ length: count }, (_, i) => {
        const content = `${i + 1 === count ? 'the last' : i} of ${chat}${' and more'.repeat(i % 17)}`;
        return messageWith({
          id: `${chat} ${i}`,
          conversationId: chat,
          ...(chat === 'cards' ? cardWith(content, i) : { content }),
          createdAt: new Date(Date.now() - (count - i) * 60_000).toISOString(),
          isOwn: i % 3 === 0,
        });
      }),
    );
  await useChatsStore.getState().load();
}

/** Content of message number `i` as a card. The five kinds of cards take turns. */
function cardWith(words: string, i: number) {
  const opts = ['Rice', 'Dosa', 'Idli'].map((text) => ({ id: text.toLowerCase(), text }));
  const asked = { ref: 'HLU12345', kind: 'request', amountPaise: 100, currency: 'INR' } as const;
  const cards: CardPayload[] = [
    { t: 'location', loc: { lat: 12.97, lng: 77.59, name: words } },
    { t: 'contact', contact: { name: words, phones: ['+91 98765 43210'], emails: [] } },
    { t: 'event', event: { title: words, start: after(0), place: 'Park' } },
    { t: 'payment', card: { ...asked, method: 'upi', payeeVpa: 'asha@bank', note: words } },
    { t: 'poll', poll: { q: words, opts, multi: false } },
  ];
  const { type: messageType, content, ext } = extensionContent(cards[i % 5] as CardPayload);
  return { messageType, content, ext };
}

const conversation = (id: string): ConversationRecord => ({
  id,
  conversationType: 'group',
  groupName: id,
  members: [],
  unreadCount: 0,
  createdAt: after(0),
  updatedAt: after(0),
  pinnedAt: null,
  archivedAt: null,
});

/** Loads all messages of the open chat, as after scrolling to the first one. */
async function loadAll(chat: string) {
  const messages = await databaseService.getMessages(chat, CHATS.many);
  useMessagesStore.setState(({ chats }) => {
    const opened = chats[chat];
    return opened ? { chats: { ...chats, [chat]: { ...opened, messages, hasMore: false } } } : {};
  });
}
