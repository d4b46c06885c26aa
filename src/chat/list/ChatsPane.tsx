import { LegendList } from '@legendapp/list/react-native';
import { router } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { splitArchived } from '@/messages/list/conversationRules';
import { makeStyles } from '@/theme/ThemeProvider';
import { arrowKeys } from '@/ui/arrowKeys';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { SkeletonRows } from '@/ui/SkeletonRows';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useLayout } from '@/ui/useLayout';
import { useMessageSearch } from '../openChat/useMessageSearch';
import { ArchivedEntry } from './ArchivedEntry';
import { ChatActionSheet } from './ChatActionSheet';
import { ChatListRow } from './ChatListRow';
import { ChatsHeader } from './ChatsHeader';
import { type ChatFilter, findChats, isUnread } from './chatFilters';
import { MessageMatches } from './MessageMatches';
import { NewChatButton } from './NewChatButton';
import { beginNewChat } from './newChat';
import { useSteadyRows } from './useSteadyRows';

interface ChatsPaneProps {
  /** The chat that is shown beside the list. */
  selectedId?: string;
  onOpen: (conversationId: string) => void;
  /** `query` is the search that found the message. */
  onOpenMessage: (conversationId: string, messageId: string, query: string) => void;
}

const MAX_MATCHES = 50;

/** The list of chats, and the messages that a search finds. */
export function ChatsPane({ selectedId, onOpen, onOpenMessage }: ChatsPaneProps) {
  const styles = useStyles();
  const { isWide } = useLayout();
  const { top } = useSafeAreaInsets();
  const conversations = useChatsStore((state) => state.conversations);
  const isLoading = useChatsStore((state) => state.isLoading);
  const load = useChatsStore((state) => state.load);
  const favorites = useChatPrefsStore((state) => state.favorites);
  const markedUnread = useChatPrefsStore((state) => state.markedUnread);
  const [query, setQuery] = useState('');
  const [filter, setFilter] = useState<ChatFilter>('all');
  const [isRefreshing, setRefreshing] = useState(false);
  const isEntering = useIsEntering();
  const [pressed, setPressed] = useState<ConversationRecord | null>(null);
  const { results: matches, searching } = useMessageSearch(query, undefined, MAX_MATCHES);

  const isFirstLoad = isLoading && conversations.length === 0;
  const isPlain = query === '' && filter === 'all';
  const shown = findChats(conversations, query, filter, { favorites, markedUnread });
  const { active, archived } = splitArchived(conversations);
  const steadyRows = useSteadyRows(shown, `${filter} ${query}`);

  async function refresh() {
    setRefreshing(true);
    await load();
    setRefreshing(false);
  }

  const renderItem = ({ item, index }: { item: ConversationRecord; index: number }) => (
    <ChatListRow
      conversation={item}
      index={index}
      enters={isEntering}
      selected={item.id === selectedId}
      onPress={() => onOpen(item.id)}
      onLongPress={() => setPressed(item)}
    />
  );

  return (
    <View {...arrowKeys('[data-testid=chat]')} style={[styles.pane, { paddingTop: top }]}>
      <LegendList
        {...steadyRows}
        recycleItems={false}
        data={shown}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        extraData={renderItem}
        estimatedItemSize={76}
        refreshing={isRefreshing}
        onRefresh={refresh}
        {...TAPS_PAST_KEYBOARD}
        showsVerticalScrollIndicator={false}
        ListHeaderComponent={
          <View>
            <ChatsHeader
              query={query}
              onChangeQuery={setQuery}
              filter={filter}
              onChangeFilter={setFilter}
              unreadChats={active.filter((chat) => isUnread(chat, markedUnread)).length}
            />
            {isPlain && (
              <ArchivedEntry
                count={archived.length}
                unread={archived.reduce((sum, { unreadCount }) => sum + unreadCount, 0)}
                onPress={() => router.navigate('/archived')}
              />
            )}
          </View>
        }
        ListEmptyComponent={
          <View>
            {isFirstLoad ? (
              <SkeletonRows count={7} avatar={52} />
            ) : (
              matches.length === 0 &&
              !searching && <NoChats isSearch={query !== ''} isFiltered={active.length > 0} />
            )}
          </View>
        }
        ListFooterComponent={
          <MessageMatches
            messages={matches}
            query={query}
            conversations={conversations}
            onOpen={({ conversationId, id }) => onOpenMessage(conversationId, id, query.trim())}
          />
        }
        contentContainerStyle={{ paddingBottom: isWide || shown.length === 0 ? 24 : 110 }}
        // Rows can scroll past the round button. An empty list doesn't scroll, so it ends above it.
        style={[styles.list, !isWide && shown.length === 0 && !isFirstLoad && styles.aboveButton]}
      />
      {!isWide && <NewChatButton />}
      <ChatActionSheet conversation={pressed} onClose={() => setPressed(null)} />
    </View>
  );
}

function NoChats({ isSearch, isFiltered }: { isSearch: boolean; isFiltered: boolean }) {
  const t = useT();
  // On phones, only the text fits above the round button.
  const { isWide } = useLayout();
  if (isSearch || isFiltered)
    return (
      <EmptyState
        icon="search"
        hasPicture={isWide}
        title={t('chats.nothing')}
        body={t(isSearch ? 'chats.nothingBody' : 'chats.nothingInFilter')}
      />
    );
  return (
    <EmptyState
      icon="chat"
      hasPicture={isWide}
      title={t('chats.empty')}
      body={t('chats.emptyBody')}
      action={<Button label={t('chats.start')} icon="chatPlus" size="md" onPress={beginNewChat} />}
    />
  );
}

const useStyles = makeStyles(() => ({
  pane: { flex: 1 },
  list: { flex: 1 },
  aboveButton: { marginBottom: 84 },
}));
