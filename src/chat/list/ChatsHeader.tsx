import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { StoriesTray } from '@/stories/tray/StoriesTray';
import { makeStyles } from '@/theme/ThemeProvider';
import { HaluMark } from '@/ui/brand/HaluMark';
import { IconButton } from '@/ui/IconButton';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Pill } from '@/ui/Pill';
import { SearchField } from '@/ui/SearchField';
import { useBackKey } from '@/ui/useBackKey';
import { useLayout } from '@/ui/useLayout';
import type { ChatFilter } from './chatFilters';
import { FilterChips } from './FilterChips';
import { beginNewChat } from './newChat';

interface ChatsHeaderProps {
  query: string;
  onChangeQuery: (query: string) => void;
  filter: ChatFilter;
  onChangeFilter: (filter: ChatFilter) => void;
  /** Number of chats with unread messages. */
  unreadChats: number;
}

/** The title, search and filters above the list of chats. They scroll with the list. */
export function ChatsHeader(props: ChatsHeaderProps) {
  const { query, onChangeQuery, filter, onChangeFilter, unreadChats } = props;
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  // On a phone, smaller buttons leave room for the longest title.
  const buttonSize = isWide ? 44 : 40;

  return (
    <View style={styles.header}>
      <View style={styles.titleLine}>
        {!isWide && <HaluMark size={34} />}
        <Text role="heading" style={styles.title}>
          {t('chats.title')}
        </Text>
        <IconButton
          icon="star"
          size={buttonSize}
          label={t('thread.starred')}
          variant="filled"
          onPress={() => router.navigate('/starred')}
        />
        <IconButton
          icon="megaphone"
          size={buttonSize}
          label={t('chats.channels')}
          variant="filled"
          onPress={() => router.navigate('/channels')}
        />
        <IconButton
          icon="users"
          size={buttonSize}
          label={t('chats.newGroup')}
          variant="filled"
          onPress={() => router.navigate('/new-group')}
        />
        {isWide && (
          <IconButton
            icon="plus"
            label={t('chats.newChat')}
            variant="brass"
            onPress={beginNewChat}
          />
        )}
      </View>
      <Notice />
      {query === '' && <StoriesTray />}
      <SearchField
        value={query}
        onChangeText={onChangeQuery}
        placeholder={t('chats.search')}
        style={styles.search}
      />
      {query !== '' && <LeavesSearch onLeave={() => onChangeQuery('')} />}
      <FilterChips filter={filter} onChange={onChangeFilter} unreadChats={unreadChats} />
    </View>
  );
}

/** The back key and Escape end the search. */
function LeavesSearch({ onLeave }: { onLeave: () => void }) {
  useBackKey(onLeave);
  return null;
}

/** Shows that this is the demo, or that the device is offline or full. */
function Notice() {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const isDemo = useAuthStore((state) => state.isDemo);
  const isOffline = useChatsStore((state) => state.isOffline);
  const isDeviceFull = useChatsStore((state) => state.isDeviceFull);
  if (!isDemo && !isOffline && !isDeviceFull) return null;
  return (
    <MotionView style={[styles.notice, fadeIn]}>
      {isDemo ? (
        <Pill icon="info" tone="brass" label={t('chats.demo')} />
      ) : isDeviceFull ? (
        <Pill
          icon="info"
          tone="brass"
          label={tx('This device is full. Free up some space and try again.')}
        />
      ) : (
        <Pill icon="cloud" tone="brass" label={t('chats.offline')} />
      )}
    </MotionView>
  );
}

const useStyles = makeStyles((_c, type) => ({
  header: { gap: 14, paddingTop: 14, paddingBottom: 8 },
  titleLine: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: 20 },
  title: { ...type.title, flex: 1 },
  notice: { paddingHorizontal: 20 },
  search: { marginHorizontal: 20 },
}));
