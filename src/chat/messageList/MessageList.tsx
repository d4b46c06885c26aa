import { LegendList, type LegendListRef } from '@legendapp/list/react-native';
import { type ReactElement, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { serverNow } from '@/core/serverClock';
import type { Unread } from '@/core/storage/databaseService';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { arrowKeys } from '@/ui/arrowKeys';
import { DotWall } from '@/ui/brand/DotWall';
import { Spinner } from '@/ui/Spinner';
import { Spoken, UNSEEN } from '@/ui/Spoken';
import { TypingDots } from '@/ui/TypingDots';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useLayout } from '@/ui/useLayout';
import { useNow } from '@/ui/useNow';
import { Bubble, type BubbleProps } from '../bubble/Bubble';
import { spokenMessage } from '../bubble/spokenMessage';
import { DayRow } from './DayRow';
import { LockedRow } from './LockedRow';
import { type ThreadItem, threadItems, timeOf } from './threadItems';
import { UnreadRow } from './UnreadRow';
import { useListPosition } from './useListPosition';

/** Props that are the same for all bubbles of a conversation. */
type SharedBubbleProps = Pick<
  BubbleProps,
  | 'isGroup'
  | 'highlight'
  | 'mentions'
  | 'selfName'
  | 'selecting'
  | 'onLongPress'
  | 'onRetry'
  | 'onToggleSelect'
  | 'onQuickReact'
  | 'onReply'
  | 'onQuotePress'
>;

interface MessageListProps {
  /** The oldest first. */
  messages: MessageRecord[];
  bubble: SharedBubbleProps;
  statusOf: (message: MessageRecord) => string;
  /** Shown for people whose name is not known. */
  chatName: string;
  /** The messages that the person missed before coming to the chat. */
  unread: Unread | null;
  isLoading: boolean;
  isLoadingOlder: boolean;
  hasMore: boolean;
  onLoadOlder: () => void;
  /** After a jump far back, the last message here is not the newest. */
  hasNewer: boolean;
  onLoadNewer: () => void;
  isTyping: boolean;
  /** Shown above the very first message. */
  notice: ReactElement;
  selectedIds: string[];
  /** The message to scroll into the middle. */
  focusMessageId?: string | null;
  /** Called when the person leaves the list by keyboard, so that the composer gets the focus. */
  onLeave?: () => void;
}

/** The messages of a conversation. Each chat needs its own `key`, so that the list starts over. */
export function MessageList({
  messages,
  bubble,
  statusOf,
  chatName,
  unread,
  isLoading,
  isLoadingOlder,
  hasMore,
  onLoadOlder,
  hasNewer,
  onLoadNewer,
  isTyping,
  notice,
  selectedIds,
  focusMessageId,
  onLeave,
}: MessageListProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const now = useNow();
  const list = useRef<LegendListRef>(null);
  const deviceId = useAuthStore((state) => state.deviceId);
  const [openedAt] = useState(serverNow);
  const [revealedRuns, setRevealedRuns] = useState<ReadonlySet<string>>(new Set());

  const rows = threadItems(
    t,
    { messages, unreadAnchorId: unread?.firstId, unreadCount: unread?.count ?? 0, revealedRuns },
    now,
  );
  const items: Row[] = hasMore ? rows : [NOTICE, ...rows];

  const newest = messages.at(-1);
  const arrived = newest && timeOf(newest) > openedAt ? newest : null;
  const sentId = arrived?.senderDeviceId === deviceId ? arrived?.id : null;
  const onLayout = useListPosition(list, items, focusMessageId, sentId);

  /** The sender of the quoted message, if that message is loaded. */
  function quoteFrom({ replyToMessageId }: MessageRecord) {
    const quoted = replyToMessageId && messages.find(({ id }) => id === replyToMessageId);
    if (!quoted) return null;
    return quoted.isOwn ? t('common.you') : quoted.senderName || chatName;
  }

  const renderItem = ({ item, index }: { item: Row; index: number }) => {
    switch (item.kind) {
      case 'notice':
        return notice;
      case 'day':
        return <DayRow label={item.label} />;
      case 'unread':
        return <UnreadRow count={item.count} />;
      case 'locked':
        return (
          <LockedRow
            count={item.count}
            onShow={() => setRevealedRuns(new Set([...revealedRuns, item.runId]))}
          />
        );
      case 'msg':
        return (
          <Bubble
            {...bubble}
            message={item.message}
            status={statusOf(item.message)}
            firstOfRun={item.firstOfRun}
            lastOfRun={item.lastOfRun}
            animate={index >= items.length - 8}
            wide={isWide}
            selected={selectedIds.includes(item.id)}
            focused={item.id === focusMessageId}
            quoteFrom={quoteFrom(item.message)}
          />
        );
    }
  };

  return (
    <View
      role="region"
      aria-label={chatName}
      {...arrowKeys('[role=article]', onLeave)}
      onLayout={onLayout}
      style={styles.area}
    >
      <DotWall />
      <Spoken style={UNSEEN}>
        {/* The key makes each message a new text. Otherwise screen readers would not read the
            same words twice. */}
        <Text key={arrived?.id}>
          {arrived && !arrived.isOwn && spokenMessage(t, arrived, arrived.status)}
        </Text>
      </Spoken>
      {isLoading && messages.length === 0 ? (
        <View style={styles.loading}>
          <Spinner color={c.accent} />
          <Text style={styles.caption}>{t('thread.unlocking')}</Text>
        </View>
      ) : (
        <LegendList
          recycleItems={false}
          ref={list}
          data={items}
          keyExtractor={({ id }) => id}
          getItemType={({ kind }) => kind}
          renderItem={renderItem}
          extraData={renderItem}
          alignItemsAtEnd
          initialScrollAtEnd
          maintainScrollAtEnd={!hasNewer}
          maintainVisibleContentPosition
          onStartReached={onLoadOlder}
          onStartReachedThreshold={0.3}
          onEndReached={onLoadNewer}
          {...TAPS_PAST_KEYBOARD}
          showsVerticalScrollIndicator={false}
          // Use padding instead of margins, because the list measures this view without its
          // margins.
          ListHeaderComponent={
            <View style={[styles.end, isWide && styles.wideEnd]}>
              {isLoadingOlder && <Spinner color={c.accent} style={styles.older} />}
            </View>
          }
          ListFooterComponent={
            <View style={[styles.end, isWide && styles.wideEnd]}>{isTyping && <TypingDots />}</View>
          }
          contentContainerStyle={[styles.content, isWide && styles.wideContent]}
          style={styles.list}
        />
      )}
    </View>
  );
}

/** The notice is a row, so that it moves down with the first messages of a short chat. */
const NOTICE = { kind: 'notice', id: 'notice' } as const;
type Row = ThreadItem | typeof NOTICE;

const useStyles = makeStyles((_c, type) => ({
  area: { flex: 1 },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12 },
  caption: type.caption,
  older: { marginVertical: 16 },
  list: { flex: 1 },
  content: { paddingTop: 10, paddingBottom: 6 },
  // In a browser the list passes these styles to a plain element, which ignores `marginHorizontal`.
  wideContent: { width: '100%', maxWidth: 940, marginLeft: 'auto', marginRight: 'auto' },
  end: { paddingHorizontal: 12 },
  wideEnd: { paddingHorizontal: 32 },
}));
