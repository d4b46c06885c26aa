/*
 * Renders one row of the message list. MessageItem places the day and unread dividers, then
 * chooses between a join line and the full message area. MessageArea combines the message with the
 * person's preferences to decide whether author, avatar and time are shown, and passes every
 * action on to the handlers from the list. Hovering is the only state kept here; everything else
 * comes from the props and the stores.
 */
import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { hasNoPointer } from '@/ui/longPress';
import { canHover } from '@/ui/useLayout';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { spacesStyles, useS } from '../../kit/tokens';
import type { SpaceMessage } from '../../model/message';
import { isStored } from '../../state/messagePage';
import { useMyMember } from '../../state/selectors';
import { useSpacesPrefs } from '../../state/spacesPrefs';
import { useSpacesStore } from '../../state/spacesStore';
import { AttachmentItem } from '../content/AttachmentItem';
import { MessageContent } from '../content/MessageContent';
import { AuthorAvatar, AuthorLine, MessageTime } from './Author';
import { DayDivider, NewDivider } from './Dividers';
import { HoverToolbar } from './HoverToolbar';
import { JoinRow } from './JoinRow';
import { Reactions } from './Reactions';
import { ReplyPreview } from './ReplyPreview';
import type { RowHandlers } from './rowHandlers';
import { beginsDay, isGrouped, mentionsMember } from './rowRules';
import { ThreadLink } from './ThreadLink';
import { useSpokenMessage } from './useSpokenMessage';

interface MessageItemProps {
  /**
   * Must be a new object whenever something in it changes, because memo compares props by identity
   * and would otherwise skip the row.
   */
  message: SpaceMessage;
  /** The previous message. Missing for the first message of the channel. */
  prev?: SpaceMessage;
  /**
   * True for the first unread message. It adds the divider above the row and does not color the
   * row itself.
   */
  highlightNew: boolean;
  /** The list has just jumped to this message, which is highlighted. */
  isTarget: boolean;
  /**
   * Only governs adding a new emoji. The chips of existing reactions can be pressed either way.
   */
  canReact: boolean;
  canThread: boolean;
  wide: boolean;
  /**
   * Shared by all rows. If the object were created anew on each render of the list, memo would
   * have no effect.
   */
  handlers: RowHandlers;
}

/**
 * A message with the dividers above it. Memoized, because the list renders all rows whenever a
 * message arrives.
 */
export const MessageItem = memo(function MessageItem(props: MessageItemProps) {
  const { message, prev, highlightNew, handlers } = props;
  return (
    <View>
      {beginsDay(message, prev) && <DayDivider iso={message.createdAt} />}
      {highlightNew && <NewDivider />}
      {message.kind === 'join' ? (
        <JoinRow message={message} onPressUser={handlers.onPressUser} />
      ) : (
        <MessageArea {...props} />
      )}
    </View>
  );
});

/**
 * A component of its own, so its hooks and subscriptions are not set up for join messages.
 */
function MessageArea({
  message,
  prev,
  isTarget,
  canReact,
  canThread,
  wide,
  handlers,
}: MessageItemProps) {
  const styles = useStyles();
  // The number of reactions is compared with 0 below, because a bare 0 would be rendered as text,
  // which React Native does not allow outside of a Text.
  const { spaceId, content, replyToId, threadId, attachments, reactions } = message;
  // Subscribes to all preferences, so a change to any of them renders the row again in spite of
  // memo.
  const prefs = useSpacesPrefs();
  const spoken = useSpokenMessage(message);
  const mentionsMe = mentionsMember(message, useMyMember(spaceId), prefs);
  // Set by the outer View, which also contains the toolbar. So the toolbar stays while the pointer
  // moves onto it from the message. On devices where canHover is false, it remains false.
  const [isHovered, setHovered] = useState(false);

  const isCompact = prefs.messageDisplay === 'compact';
  // In the compact display every row names its author, so no row begins a group. Otherwise the
  // first message of a group gets avatar, author line and extra space above, and the ones after it
  // show only their time while hovered.
  const beginsGroup = !isCompact && !isGrouped(message, prev);
  // A message that mentions the person keeps its mention color while hovered or jumped to, instead
  // of changing to the normal highlight.
  const lit = mentionsMe ? styles.mentioned : styles.lit;
  // False for a message without text, such as one with only attachments, so no empty box is
  // rendered. Only the text is dimmed while the message is pending.
  const body = content !== '' && (
    <View style={[isCompact && styles.besideAuthor, message.pending && styles.pending]}>
      <MessageContent
        content={content}
        spaceId={spaceId}
        edited={Boolean(message.editedAt)}
        onPressUser={handlers.onPressUser}
        onPressChannel={handlers.onPressChannel}
      />
    </View>
  );

  // A long press opens the actions in any case, but a normal press only if hasNoPointer accepts
  // the event. A normal click therefore does not have to open the sheet.
  return (
    <View
      onPointerEnter={() => setHovered(canHover())}
      onPointerLeave={() => setHovered(false)}
      style={[beginsGroup && styles.group, isCompact && styles.compact]}
    >
      <Hoverable
        role="article"
        aria-label={spoken}
        delayLongPress={300}
        onLongPress={() => handlers.onActions(message)}
        onPress={(event) => hasNoPointer(event) && handlers.onActions(message)}
        hoverStyle={lit}
        style={[styles.area, (isHovered || isTarget) && lit, mentionsMe && styles.mentioned]}
      >
        {replyToId && <ReplyPreview message={message} onJumpTo={handlers.onJumpTo} />}
        <View style={styles.row}>
          <View style={styles.lead}>
            {beginsGroup ? (
              <AuthorAvatar message={message} onPress={handlers.onPressUser} />
            ) : (
              (isCompact || isHovered) && (
                <MessageTime iso={message.createdAt} style={styles.time} />
              )
            )}
          </View>
          <View style={styles.main}>
            <View style={isCompact && styles.oneLine}>
              {(beginsGroup || isCompact) && (
                <AuthorLine message={message} compact={isCompact} onPress={handlers.onPressUser} />
              )}
              {body}
            </View>
            {message.failed && <FailedLine message={message} />}
            {attachments.map((attachment) => (
              <AttachmentItem
                key={attachment.id}
                attachment={attachment}
                inline={prefs.inlineImages}
              />
            ))}
            {reactions.length > 0 && (
              <Reactions message={message} onAdd={canReact ? handlers.onPickReaction : undefined} />
            )}
            {threadId && (
              <ThreadLink spaceId={spaceId} threadId={threadId} onOpen={handlers.onOpenThread} />
            )}
          </View>
        </View>
      </Hoverable>
      {isHovered && wide && isStored(message) && (
        <HoverToolbar
          message={message}
          canReact={canReact}
          canThread={canThread}
          handlers={handlers}
        />
      )}
    </View>
  );
}

/**
 * The whole line is the button that sends the message again. The store finds the message by its
 * channel and id.
 */
function FailedLine({ message }: { message: SpaceMessage }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const retryMessage = useSpacesStore((state) => state.retryMessage);
  return (
    <Hoverable onPress={() => retryMessage(message.channelId, message.id)} style={styles.failed}>
      <Ico name="alert-circle" size={14} color={S.danger} />
      <Text style={styles.failure}>{t('spaces.msg.failed')}</Text>
    </Hoverable>
  );
}

/**
 * The area always has a transparent left border of 2, so a mention can color it without moving the
 * content. In the compact display the text starts from a width of 160 and grows. If that does not
 * fit beside the author, it wraps to the next line.
 */
const useStyles = spacesStyles((S) => ({
  group: { paddingTop: 16 },
  compact: { paddingTop: 1 },
  area: {
    paddingVertical: 2,
    paddingRight: 16,
    borderLeftWidth: 2,
    borderColor: 'transparent',
    cursor: 'auto',
  },
  lit: { backgroundColor: S.hover },
  mentioned: { borderColor: S.mentionBar, backgroundColor: S.mention },
  row: { flexDirection: 'row' },
  lead: { width: 70, alignItems: 'center' },
  time: {
    alignSelf: 'stretch',
    paddingRight: 8,
    textAlign: 'right',
    fontSize: 10.5,
    lineHeight: 22,
  },
  main: { flex: 1 },
  oneLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', columnGap: 8 },
  besideAuthor: { flexGrow: 1, flexShrink: 1, flexBasis: 160 },
  pending: { opacity: 0.55 },
  failed: {
    alignSelf: 'flex-start',
    paddingVertical: 4,
    borderRadius: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
  },
  failure: { flexShrink: 1, color: S.danger, fontSize: 12.5 },
}));
