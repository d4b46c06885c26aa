import { LegendList } from '@legendapp/list/react-native';
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { splitArchived } from '@/messages/list/conversationRules';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { EmptyState } from '@/ui/EmptyState';
import { goBackOr } from '@/ui/goBackOr';
import { Icon } from '@/ui/icons/Icon';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { Screen } from '@/ui/Screen';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { Toggle } from '@/ui/Toggle';
import { canHover } from '@/ui/useLayout';
import { ChatActionSheet } from './ChatActionSheet';
import { ChatListRow } from './ChatListRow';
import { useSteadyRows } from './useSteadyRows';

export function ArchivedScreen() {
  const t = useT();
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const { archived } = splitArchived(useChatsStore((state) => state.conversations));
  const steadyRows = useSteadyRows(archived);
  const isEntering = useIsEntering();
  const [pressed, setPressed] = useState<ConversationRecord | null>(null);

  const renderItem = ({ item, index }: { item: ConversationRecord; index: number }) => (
    <ChatListRow
      conversation={item}
      index={index}
      enters={isEntering}
      onPress={() => router.navigate({ pathname: '/chat/[id]', params: { id: item.id } })}
      onLongPress={() => setPressed(item)}
    />
  );

  return (
    <Screen style={{ paddingTop: top }}>
      <ScreenHeader title={t('chats.archived')} onBack={() => goBackOr('/(tabs)/chats')} />
      <LegendList
        {...steadyRows}
        recycleItems={false}
        data={archived}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        extraData={renderItem}
        estimatedItemSize={76}
        showsVerticalScrollIndicator={false}
        ListHeaderComponent={<KeepArchivedSwitch />}
        ListEmptyComponent={
          <EmptyState
            icon="archive"
            title={t('archived.emptyTitle')}
            body={t(canHover() ? 'archived.emptyMouse' : 'archived.empty')}
          />
        }
        contentContainerStyle={[styles.column, { paddingBottom: bottom + 32 }]}
        style={styles.list}
      />
      <ChatActionSheet conversation={pressed} onClose={() => setPressed(null)} />
    </Screen>
  );
}

function KeepArchivedSwitch() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const keepArchived = useChatPrefsStore((state) => state.keepArchived);
  const setKeepArchived = useChatPrefsStore((state) => state.setKeepArchived);
  return (
    <View style={styles.card}>
      <Icon name="archive" size={20} color={c.accentText} />
      <View style={styles.texts}>
        <Text style={styles.title}>{t('archived.keep')}</Text>
        <Text style={styles.hint}>{t('archived.keepHint')}</Text>
      </View>
      <Toggle label={t('archived.keep')} value={keepArchived} onValueChange={setKeepArchived} />
    </View>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  list: { flex: 1 },
  column: { width: '100%', maxWidth: 720, marginLeft: 'auto', marginRight: 'auto' },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    margin: 16,
    padding: 16,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  texts: { flex: 1, gap: 2 },
  title: { ...type.body, fontFamily: f.medium },
  hint: type.caption,
}));
