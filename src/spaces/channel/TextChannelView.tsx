/*
 * Shows the messages of a channel between its header and the composer, and opens sheets for
 * threads, pins and actions on a message. `OpenChannel` holds the state that these parts share:
 * the open sheet, the message being replied to, the one to jump to and a count of sent messages.
 * Rows of the list report taps through `handlers`, which change this state or call the callbacks
 * from the props. Sending raises the count, which reaches the list as `sentKey`.
 */
import { type ComponentRef, use, useEffect, useRef, useState } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { Spinner } from '@/ui/Spinner';
import { useKeyboardOverlap } from '@/ui/useKeyboardOverlap';
import { EmptyState } from '../kit/EmptyState';
import { spacesStyles, useS } from '../kit/tokens';
import { isThread, type SpaceChannel } from '../model/channel';
import { has, P } from '../model/permissions';
import { useChannel, useChannelPerms, useSpace, useThreads } from '../state/selectors';
import { ChannelHeader } from './ChannelHeader';
import type { ChannelViewProps } from './channelViewProps';
import { Composer } from './composer/Composer';
import { HeaderBtn } from './HeaderBtn';
import { MessageList } from './messages/MessageList';
import type { RowHandlers } from './messages/rowHandlers';
import { ChannelSheets, type OpenSheet } from './sheets/ChannelSheets';
import { useReading } from './useReading';

/** How long a message stays highlighted after the list has jumped to it. */
const TARGET_MS = 2000;

/** A text or announcement channel, a thread, or the chat of a voice room. */
export function TextChannelView(props: ChannelViewProps) {
  const t = useT();
  const channel = useChannel(props.spaceId, props.channelId);
  // The key mounts a new `OpenChannel` for another channel, so a reply, an open sheet or a
  // highlighted message never carries over to it.
  if (channel) return <OpenChannel key={channel.id} channel={channel} {...props} />;
  return (
    <EmptyState
      icon="chatbox-ellipses-outline"
      title={t('spaces.chan.notFound')}
      text={t('spaces.chan.notFoundText')}
    />
  );
}

function OpenChannel({ channel, ...props }: ChannelViewProps & { channel: SpaceChannel }) {
  const { spaceId, channelId, onBack, onToggleMembers, membersOpen, compactHeader } = props;
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;
  const frame = useRef<ComponentRef<typeof View>>(null);
  // Shared with the composer, which attaches it to its text field. That way the message list can
  // hand the focus back to the field when the person leaves the list.
  const input = useRef<ComponentRef<typeof TextInput>>(null);
  const overlap = useKeyboardOverlap(frame);

  const isPrivate = useSpace(spaceId)?.mode === 'private';
  const perms = useChannelPerms(spaceId, channelId);
  const threads = useThreads(spaceId, channelId);
  const { page, firstUnreadId } = useReading(channel, props.isCovered);
  const [sheet, setSheet] = useState<OpenSheet | null>(null);
  // Only the id is kept, and the message is looked up in the page on each render. The reply bar
  // therefore shows the current message, and disappears when the page no longer contains it.
  const [replyToId, setReplyToId] = useState<string | null>(null);
  const [targetId, setTargetId] = useState<string | null>(null);
  // Reaches the list as null before the first message is sent, then as "1", "2" and so on, so each
  // sent message gives a new key.
  const [sentCount, setSentCount] = useState(0);

  // Jumping to another message while one is highlighted cancels the old timer, so the new one gets
  // its full time. Going back to null also lets a second jump to the same message count as a
  // change.
  useEffect(() => {
    if (!targetId) return;
    const timer = setTimeout(() => setTargetId(null), TARGET_MS);
    return () => clearTimeout(timer);
  }, [targetId]);

  // Has no dependency list on purpose: it runs after every render, so the handlers below call the
  // callbacks of the latest props.
  const latest = useRef(props);
  useEffect(() => {
    latest.current = props;
  });
  // Created once, so the rows get the same object on each render and needn't render again because
  // of it. Props must be read through `latest` here, since a direct use would keep the callbacks
  // of the first render. The state setters are stable and can be used as they are.
  const [handlers] = useState<RowHandlers>(() => ({
    onActions: (message) => setSheet({ kind: 'actions', message }),
    onReply: ({ id }) => setReplyToId(id),
    onPickReaction: (message) => setSheet({ kind: 'reaction', message }),
    onCreateThread: (message) => setSheet({ kind: 'newThread', message }),
    onOpenThread: (threadId) => latest.current.onOpenThread(threadId),
    onPressUser: (userId) => latest.current.onPressUser(userId),
    onPressChannel: (channelId) => latest.current.onSelectChannel?.(channelId),
    onJumpTo: setTargetId,
  }));

  // Covers only the messages on the loaded page, and so does the number on the pin button.
  const pins = page.items.filter(({ pinned }) => pinned);
  const canThread = has(perms, P.CREATE_PUBLIC_THREADS) && !isThread(channel.type);
  // Keeps the composer above the keyboard or the bottom inset, whichever applies. A keyboard that
  // overlaps by 300 gives 308. When it is closed, an inset of 34 gives 34, and no inset gives 8.
  const paddingBottom = overlap > 0 ? overlap + 8 : Math.max(insetBelow, 8);

  return (
    <View ref={frame} style={[styles.view, { paddingBottom }]}>
      <ChannelHeader
        spaceId={spaceId}
        channel={channel}
        onBack={onBack}
        compact={compactHeader}
        right={
          <>
            {!isThread(channel.type) && (
              <HeaderBtn
                icon="chatbubbles-outline"
                label={t('spaces.chan.threads')}
                badge={threads.length}
                onPress={() => setSheet({ kind: 'threads' })}
              />
            )}
            <HeaderBtn
              icon="pin-outline"
              label={t('spaces.chan.pins')}
              badge={pins.length}
              onPress={() => setSheet({ kind: 'pins' })}
            />
            {onToggleMembers && (
              <HeaderBtn
                icon="people"
                label={t('spaces.chan.members')}
                active={membersOpen}
                onPress={onToggleMembers}
              />
            )}
          </>
        }
      />
      {page.loaded ? (
        <MessageList
          spaceId={spaceId}
          channelId={channelId}
          name={channel.name}
          page={page}
          firstUnreadId={firstUnreadId}
          targetId={targetId}
          sentKey={sentCount > 0 ? String(sentCount) : null}
          canReact={has(perms, P.ADD_REACTIONS)}
          canThread={canThread}
          handlers={handlers}
          onLeave={() => input.current?.focus()}
        />
      ) : (
        <View style={styles.loading}>
          <Spinner color={S.accentLight} />
          <Text style={styles.caption}>
            {t(isPrivate ? 'spaces.chan.decrypting' : 'spaces.chan.loading')}
          </Text>
        </View>
      )}
      <Composer
        channel={channel}
        inputRef={input}
        takesFocus={!props.isReplacement}
        replyTo={replyToId ? page.items.find(({ id }) => id === replyToId) : undefined}
        onCancelReply={() => setReplyToId(null)}
        onSent={() => setSentCount(sentCount + 1)}
      />
      {sheet && (
        <ChannelSheets
          sheet={sheet}
          onChange={setSheet}
          channel={channel}
          pins={pins}
          canThread={canThread}
          handlers={handlers}
        />
      )}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  view: { flex: 1, backgroundColor: S.bg2 },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12 },
  caption: { color: S.text3, fontSize: 13 },
}));
