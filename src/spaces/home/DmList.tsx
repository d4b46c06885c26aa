/*
 * Lists the unarchived chats from the chats store, filtered by the search text, under a header
 * with a button for a new chat. Typing changes the local search state, and the filtered list is
 * worked out again on render. Pressing a row either selects the chat in the spaces home store, for
 * the pane beside the list, or opens the chat's own screen, depending on the layout's width.
 */
import { LegendList } from '@legendapp/list/react-native';
import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { beginNewChat } from '@/chat/list/newChat';
import { useSteadyRows } from '@/chat/list/useSteadyRows';
import { textMatcher } from '@/core/foldText';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationTitle, splitArchived } from '@/messages/list/conversationRules';
import { arrowKeys } from '@/ui/arrowKeys';
import { EmptyArt } from '@/ui/art/EmptyArt';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useLayout } from '@/ui/useLayout';
import { IconBtn } from '../kit/IconBtn';
import { SearchBox } from '../kit/SearchBox';
import { spacesStyles } from '../kit/tokens';
import { DmRow } from './DmRow';
import { useSpacesHome } from './spacesHomeStore';

/** The person's chats outside of spaces. */
export function DmList({ style }: { style?: StyleProp<ViewStyle> }) {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { top, bottom } = useSafeAreaInsets();
  const conversations = useChatsStore((state) => state.conversations);
  const isLoading = useChatsStore((state) => state.isLoading);
  const dmId = useSpacesHome((state) => state.dmId);
  const openDm = useSpacesHome((state) => state.openDm);
  const [search, setSearch] = useState('');

  // Runs after mounting and reads the store without subscribing. Chats that are already there are
  // not loaded again. The promise is not awaited; isLoading picks the text for an empty list
  // meanwhile.
  useEffect(() => {
    const chats = useChatsStore.getState();
    if (chats.conversations.length === 0) void chats.load();
  }, []);

  // Blanks alone don't count as a search, so an empty list then shows the text and art for having
  // no chats.
  const isSearch = search.trim() !== '';
  const isWanted = textMatcher(search);
  // The search looks at titles only, not at messages or at archived chats.
  const listed = splitArchived(conversations).active.filter((chat) =>
    isWanted(conversationTitle(chat)),
  );
  const steadyRows = useSteadyRows(listed, search);
  // Used only while nothing is loading; otherwise the loading text takes its place.
  const whyNone = isSearch ? 'spaces.dm.noMatch' : 'spaces.dm.empty';

  const open = (id: string) =>
    isWide ? openDm(id) : router.navigate({ pathname: '/chat/[id]', params: { id } });
  // Highlights a row only in the wide layout, where the chat shows beside the list. The list also
  // gets this function as extraData, so a new selection redraws the rows though data holds the
  // same chats.
  const renderItem = ({ item }: { item: ConversationRecord }) => (
    <DmRow chat={item} active={isWide && item.id === dmId} onPress={() => open(item.id)} />
  );

  return (
    <View {...arrowKeys('[data-testid=dm]')} style={[styles.panel, { paddingTop: top }, style]}>
      <View style={styles.header}>
        <Text role="heading" numberOfLines={1} style={styles.title}>
          {t('spaces.dm.title')}
        </Text>
        <IconBtn name="create-outline" label={t('spaces.dm.new')} onPress={beginNewChat} />
      </View>
      <SearchBox
        placeholder={t('spaces.dm.search')}
        value={search}
        onChangeText={setSearch}
        style={styles.search}
      />
      <LegendList
        {...steadyRows}
        recycleItems={false}
        data={listed}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        extraData={renderItem}
        estimatedItemSize={56}
        {...TAPS_PAST_KEYBOARD}
        showsVerticalScrollIndicator={false}
        style={styles.list}
        contentContainerStyle={{ paddingBottom: bottom + 8 }}
        ListEmptyComponent={
          <View style={styles.none}>
            <EmptyArt kind={isSearch ? 'search' : 'dms'} size={96} />
            <Text style={styles.noneText}>{t(isLoading ? 'spaces.dm.loading' : whyNone)}</Text>
          </View>
        }
      />
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  panel: { backgroundColor: S.bg1 },
  header: {
    minHeight: 56,
    paddingLeft: 16,
    paddingRight: 10,
    flexDirection: 'row',
    alignItems: 'center',
  },
  title: { flex: 1, color: S.text, fontSize: 16, fontWeight: '700' },
  search: { marginHorizontal: 10, marginBottom: 8 },
  list: { flex: 1 },
  none: { padding: 24, alignItems: 'center', gap: 10 },
  noneText: { color: S.text3, fontSize: 13.5, textAlign: 'center' },
}));
