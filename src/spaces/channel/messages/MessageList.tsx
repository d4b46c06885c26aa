/*
 * Shows the loaded page of a channel as a list that starts at its end and loads older messages
 * when scrolled towards the start. The rows are derived from the page on each render: the oldest
 * message is held back while more exist, and a welcome row comes first once the start is reached.
 * The list also requests signed media addresses ahead of its rows, has new messages read aloud and
 * offers a button back to the end.
 */
import { LegendList, type LegendListRef } from '@legendapp/list/react-native';
import { useEffect, useRef, useState } from 'react';
import { type NativeScrollEvent, Text, View } from 'react-native';
import { useListPosition } from '@/chat/messageList/useListPosition';
import { serverNow } from '@/core/serverClock';
import { useT } from '@/i18n/translate';
import { arrowKeys } from '@/ui/arrowKeys';
import { Spinner } from '@/ui/Spinner';
import { Spoken, UNSEEN } from '@/ui/Spoken';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useLayout } from '@/ui/useLayout';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { glass, spacesStyles, useS } from '../../kit/tokens';
import type { SpaceMessage } from '../../model/message';
import { parseSpaceMedia } from '../../model/spaceMedia';
import type { MessagePage } from '../../state/messagePage';
import { useMyId } from '../../state/selectors';
import { useSpacesStore } from '../../state/spacesStore';
import { signedMediaUri } from '../media/signedMedia';
import { useIsStill } from '../media/useIsStill';
import { MessageItem } from './MessageItem';
import type { RowHandlers } from './rowHandlers';
import { useSpokenMessage } from './useSpokenMessage';
import { Welcome } from './Welcome';

interface MessageListProps {
  spaceId: string;
  channelId: string;
  name: string;
  page: MessagePage;
  firstUnreadId: string | null;
  /** The message to scroll to the middle of the list. */
  targetId: string | null;
  /** Changes when the person sends a message. */
  sentKey: string | null;
  canReact: boolean;
  canThread: boolean;
  handlers: RowHandlers;
  /** Called when the person leaves the list with the keyboard. */
  onLeave: () => void;
}

/**
 * Has an id because the list uses it as the key. It has no content field, which is how renderItem
 * tells it from a message.
 */
const WELCOME = { id: 'welcome' } as const;
type Row = SpaceMessage | typeof WELCOME;

/**
 * Distance below the visible part at which the jump button appears. With a content height of 3000,
 * an offset of 1200 and a view of 800, 1000 remain, so it is shown.
 */
const FAR_FROM_END = 900;

export function MessageList(props: MessageListProps) {
  // What is left in row are canReact, canThread and handlers, which are passed unchanged to each
  // message.
  const { spaceId, channelId, name, page, firstUnreadId, targetId, sentKey, onLeave, ...row } =
    props;
  const { items, hasMore, failed } = page;
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const { isWide } = useLayout();
  const isStill = useIsStill();
  const loadOlder = useSpacesStore((state) => state.loadOlder);
  const list = useRef<LegendListRef>(null);
  const [isFar, setFar] = useState(false);
  const myId = useMyId();
  // Passing the function itself makes React call it only for the first render. Messages created
  // before that moment are not announced, even if they are loaded later.
  const [openedAt] = useState(serverNow);
  const newest = items.at(-1);
  // Join lines and the person's own messages are not read aloud. For an empty channel this is
  // undefined and nothing is announced.
  const isNews =
    newest &&
    newest.kind !== 'join' &&
    newest.authorId !== myId &&
    Date.parse(newest.createdAt) > openedAt;

  // How a message looks depends on the previous one. So the oldest loaded message stays hidden
  // until the next page arrives. Otherwise its row would change its height then.
  const rows: Row[] = hasMore ? items.slice(1) : [WELCOME, ...items];
  // Scrolling cannot load the next page if the only loaded message is the hidden one, since there
  // are no rows. A target that is itself the hidden message has no row to scroll to either. Both
  // cases load older messages at once.
  const needsOlder = hasMore && (rows.length === 0 || items[0]?.id === targetId);
  const onLayout = useListPosition(list, rows, targetId, sentKey);

  useEffect(() => {
    if (needsOlder) void loadOlder(channelId);
  }, [needsOlder, loadOlder, channelId]);

  // Request the signed addresses of the whole page in one batch. Rows are rendered one after
  // another, and would each send a request.
  useEffect(() => {
    // This runs again whenever the items change. Addresses with a fresh answer or a pending
    // request are not sent again, so in effect only new or expired ones are requested.
    for (const { content } of items) {
      const media = parseSpaceMedia(content);
      if (media && 'url' in media) void signedMediaUri(media.url);
    }
  }, [items]);

  // Rows and items are shifted against each other. With more to load, row 0 is items[1], so its
  // previous message is items[0]. With the welcome row in front, row 1 is items[0], and index -1
  // correctly gives no previous message. The function is new on each render and is also passed as
  // extraData, so rows notice changes such as another target.
  const renderItem = ({ item, index }: { item: Row; index: number }) =>
    'content' in item ? (
      <MessageItem
        message={item}
        prev={items[hasMore ? index : index - 2]}
        highlightNew={item.id === firstUnreadId}
        isTarget={item.id === targetId}
        wide={isWide}
        {...row}
      />
    ) : failed ? null : (
      <Welcome spaceId={spaceId} channelId={channelId} />
    );

  const onScroll = ({ contentOffset, contentSize, layoutMeasurement }: NativeScrollEvent) =>
    setFar(contentSize.height - contentOffset.y - layoutMeasurement.height > FAR_FROM_END);

  // The arrow keys look for the role that MessageItem gives to normal messages, so join lines are
  // skipped. If that role changes, the selector must change with it.
  return (
    <View
      role="region"
      aria-label={name}
      {...arrowKeys('[role=article]', onLeave)}
      onLayout={onLayout}
      style={styles.fill}
    >
      <Spoken style={UNSEEN}>{isNews && <News key={newest.id} message={newest} />}</Spoken>
      <LegendList
        recycleItems={false}
        ref={list}
        data={rows}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        extraData={renderItem}
        estimatedItemSize={48}
        alignItemsAtEnd
        initialScrollAtEnd
        maintainScrollAtEnd
        maintainVisibleContentPosition
        onStartReached={() => loadOlder(channelId)}
        onStartReachedThreshold={0.4}
        onScroll={({ nativeEvent }) => onScroll(nativeEvent)}
        {...TAPS_PAST_KEYBOARD}
        showsVerticalScrollIndicator={false}
        ListHeaderComponent={
          <View style={styles.start}>{(hasMore || failed) && <Spinner color={S.text3} />}</View>
        }
        ListFooterComponent={<View style={styles.end} />}
        style={styles.fill}
      />
      {isFar && (
        <Hoverable
          onPress={() => list.current?.scrollToEnd({ animated: !isStill })}
          hoverStyle={styles.hovered}
          style={styles.jump}
        >
          <Text style={styles.jumpText}>{t('spaces.chan.jump')}</Text>
          <Ico name="arrow-down" size={15} color={S.onAccent} />
        </Hoverable>
      )}
    </View>
  );
}

/**
 * A component of its own because useSpokenMessage is a hook and must not be called only when there
 * is news. Its key is the message id, so each message mounts a new text.
 */
const News = ({ message }: { message: SpaceMessage }) => <Text>{useSpokenMessage(message)}</Text>;

/**
 * The start keeps its height of 48 with or without the spinner, so the rows do not move when
 * loading ends.
 */
const useStyles = spacesStyles((S) => ({
  fill: { flex: 1 },
  start: { height: 48, justifyContent: 'center' },
  end: { height: 14 },
  jump: {
    position: 'absolute',
    bottom: 14,
    alignSelf: 'center',
    minHeight: 34,
    paddingHorizontal: 14,
    borderRadius: 17,
    backgroundColor: S.accent,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    ...glass.lift,
  },
  hovered: { backgroundColor: S.accentDark },
  jumpText: { color: S.onAccent, fontSize: 13, fontWeight: '600' },
}));
