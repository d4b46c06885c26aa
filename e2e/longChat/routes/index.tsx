import { useEffect, useState } from 'react';
import { Button, View } from 'react-native';
import { ChatThread } from '@/chat/openChat/ChatThread';
import { useAuthStore } from '@/core/auth/authStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import { useChatsStore } from '@/messages/list/chatsStore';
import { after, messageWith } from '@/messages/message.fixture';
import { useMessagesStore } from '@/messages/openChat/openChatStore';

const CHATS = { few: 20, many: 10_000 };

/** Two chats of the demo account, a short and a long one, which open by a button each. */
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
        <Button title="few" onPress={() => setShown('few')} />
        <Button title="many" onPress={() => setShown('many')} />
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
      Array.from({ length: count }, (_, i) =>
        messageWith({
          id: `${chat} ${i}`,
          conversationId: chat,
          content: `${i + 1 === count ? 'the last' : i} of ${chat}${' and more'.repeat(i % 17)}`,
          createdAt: new Date(Date.now() - (count - i) * 60_000).toISOString(),
          isOwn: i % 3 === 0,
        }),
      ),
    );
  await useChatsStore.getState().load();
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

/** As if the person had scrolled to the first message. */
async function loadAll(chat: string) {
  const messages = await databaseService.getMessages(chat, CHATS.many);
  useMessagesStore.setState(({ chats }) => {
    const opened = chats[chat];
    return opened ? { chats: { ...chats, [chat]: { ...opened, messages, hasMore: false } } } : {};
  });
}
