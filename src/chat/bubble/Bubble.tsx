/*
 * Draws one message of a chat and turns the gestures on it into callbacks. `Bubble` lays out the
 * row: plain text for a system message, otherwise a swipe area around the bubble, its reactions
 * and, during selection, a layer that takes all presses. `Message` draws the bubble and sorts
 * presses into retrying and showing options. What is shown comes from the props, which are handed
 * down whole, so the owner of the list holds the selection, the focus and the status.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { CheckMark } from '@/ui/CheckMark';
import { hasNoPointer, longPress } from '@/ui/longPress';
import { riseIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { BubbleBody } from './BubbleBody';
import { BubbleFooter } from './BubbleFooter';
import { senderColour } from './bubbleColours';
import { ForwardedLabel } from './ForwardedLabel';
import { Reactions } from './Reactions';
import { ReplyQuote } from './ReplyQuote';
import { SwipeToReply } from './SwipeToReply';
import { spokenMessage } from './spokenMessage';

export interface BubbleProps {
  message: MessageRecord;
  /** The status to show, which can differ from the stored `message.status`. */
  status: string;
  isGroup: boolean;
  /** Whether the message is first or last in a run by one person without a long pause. */
  firstOfRun: boolean;
  lastOfRun: boolean;
  /** Whether the bubble moves up into view when it appears. */
  animate?: boolean;
  /** Whether the window is wide. */
  wide?: boolean;
  /**
   * Also called for a click without a pointer, such as one from a screen reader, unless the
   * message has failed.
   */
  onLongPress: (message: MessageRecord) => void;
  /** Called when a message that was not sent is tapped. */
  onRetry: (message: MessageRecord) => void;
  /**
   * Switches off swiping and the bubble's own presses, and lays a check box over the row.
   */
  selecting?: boolean;
  selected?: boolean;
  onToggleSelect?: (message: MessageRecord) => void;
  /** The search text, whose words are highlighted. */
  highlight?: string | null;
  /** Whether the list has just jumped to this message. */
  focused?: boolean;
  /** Names of people that count as mentions. */
  mentions?: string[];
  /** The name of the current user. */
  selfName?: string;
  /**
   * Without it the reactions are shown but get no press handler.
   */
  onQuickReact?: (message: MessageRecord, emoji: string) => void;
  /**
   * Without it swiping is switched off.
   */
  onReply?: (message: MessageRecord) => void;
  /** The sender of the quoted message. */
  quoteFrom?: string | null;
  /**
   * Takes effect only if the message also has a `replyToMessageId`.
   */
  onQuotePress?: (messageId: string) => void;
}

/** One message of a conversation. */
export function Bubble(props: BubbleProps) {
  const { message, status, animate, wide, selecting, selected, onReply } = props;
  const styles = useStyles();
  const { isOwn, messageType, revokedAt } = message;

  // A deleted system message goes on to the normal bubble. The return has to stay below
  // `useStyles`, because React needs the same hooks in the same order on every render.
  if (messageType === 'system' && !revokedAt)
    return <Text style={styles.system}>{message.content}</Text>;

  // Goes by the status that is shown, so a failed message cannot be answered, while one that is
  // still being sent can.
  const canReply = onReply && !revokedAt && messageType !== 'unavailable' && status !== 'failed';
  // The swipe area is disabled instead of removed, so the row is not mounted anew when a selection
  // starts or the window changes its width. `SelectionLayer` comes last in the row so that it lies
  // above the bubble and the reactions.
  return (
    <SwipeToReply
      enabled={Boolean(canReply && !wide && !selecting)}
      onReply={() => onReply?.(message)}
    >
      <MotionView
        style={[
          styles.row,
          props.firstOfRun && styles.firstRow,
          isOwn && styles.ownRow,
          wide && styles.wideRow,
          selecting && styles.selectingRow,
          selected && styles.selectedRow,
          animate && [riseIn, lasting(200)],
        ]}
      >
        <Message {...props} />
        {message.reactions.length > 0 && (
          <Reactions
            reactions={message.reactions}
            onPress={props.onQuickReact && ((emoji) => props.onQuickReact?.(message, emoji))}
          />
        )}
        {selecting && <SelectionLayer {...props} />}
      </MotionView>
    </SwipeToReply>
  );
}

/**
 * The bubble itself. Its single label carries the sender, text, time and status for screen
 * readers, and is hidden from them during selection, when the check box carries the same words.
 */
function Message(props: BubbleProps) {
  const { message, status, lastOfRun, wide, focused, onQuotePress } = props;
  const { isOwn, replyPreview, replyToMessageId } = message;
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Used both as the text and to pick the colour. An empty name falls back as well, not just a
  // missing one.
  const sender = message.senderName || t('common.someone');
  const showOptions = () => props.onLongPress(message);
  const isBare = isBareSticker(message);

  // Later styles win over earlier ones. `bare` therefore clears the colours that `own` or `theirs`
  // has set, and the footer of a bare sticker gets them instead, as a small label of its own.
  // `wide` likewise replaces the maximum width of 82% with 560.
  return (
    <Pressable
      role="article"
      aria-label={spokenMessage(t, message, status)}
      aria-hidden={props.selecting}
      disabled={props.selecting}
      accessibilityHint={t('thread.longPressHint')}
      onPress={(event) => {
        // Failure is tested first, so a failed message is retried even by a click without a
        // pointer; its options then need a long press. An ordinary tap on any other message does
        // nothing.
        if (status === 'failed') props.onRetry(message);
        else if (hasNoPointer(event)) showOptions();
      }}
      delayLongPress={280}
      {...longPress(showOptions)}
      style={[
        styles.bubble,
        isOwn ? styles.own : styles.theirs,
        lastOfRun && (isOwn ? styles.ownEnd : styles.theirEnd),
        isBare && styles.bare,
        wide && styles.wide,
        focused && styles.focused,
      ]}
    >
      {props.isGroup && !isOwn && props.firstOfRun && (
        <Text numberOfLines={1} style={[styles.sender, { color: senderColour(c, sender) }]}>
          {sender}
        </Text>
      )}
      {!message.revokedAt && <ForwardedLabel hops={message.forwardCount} isOwn={isOwn} />}
      {replyPreview && (
        <ReplyQuote
          from={props.quoteFrom}
          preview={replyPreview}
          isOwn={isOwn}
          onPress={
            onQuotePress && replyToMessageId ? () => onQuotePress(replyToMessageId) : undefined
          }
        />
      )}
      <View>
        <BubbleBody {...props} />
        <View style={isBare && [styles.label, isOwn ? styles.own : styles.theirs]}>
          <BubbleFooter message={message} status={status} />
        </View>
      </View>
    </Pressable>
  );
}

/** A sticker is shown without a bubble, unless it has a quote or was forwarded or deleted. */
const isBareSticker = ({ messageType, revokedAt, replyPreview, forwardCount }: MessageRecord) =>
  messageType === 'sticker' && !revokedAt && !replyPreview && !forwardCount;

/** While messages are being selected, the whole row is one check box. */
function SelectionLayer({ message, status, selected = false, onToggleSelect }: BubbleProps) {
  const t = useT();
  const styles = useStyles();
  // Serves the long press too, so holding a row during selection also toggles it and does not open
  // the options.
  const toggle = () => onToggleSelect?.(message);
  return (
    <Pressable
      role="checkbox"
      aria-checked={selected}
      aria-label={spokenMessage(t, message, status)}
      onPress={toggle}
      onLongPress={toggle}
      style={styles.selectionLayer}
    >
      <CheckMark checked={selected} round />
    </Pressable>
  );
}

/**
 * Some numbers belong together. `focused` widens the border from 1 to 2 and takes 1 off each
 * padding, so 1 + 12 and 2 + 11 both make 13 at the sides and the text does not move.
 * `selectingRow` clears 52 on the left for the check mark, which `selectionLayer` places 16 from
 * the edge. `firstRow` follows `row` in the style array, so a new run starts 8 below the previous
 * message instead of 2.
 */
const useStyles = makeStyles((c, type, f) => ({
  system: {
    ...type.caption,
    alignSelf: 'center',
    maxWidth: 460,
    marginVertical: 8,
    marginHorizontal: 12,
    textAlign: 'center',
  },
  row: { alignItems: 'flex-start', marginTop: 2, paddingHorizontal: 12 },
  wideRow: { paddingHorizontal: 32 },
  firstRow: { marginTop: 8 },
  ownRow: { alignItems: 'flex-end' },
  selectingRow: { paddingLeft: 52 },
  selectedRow: { backgroundColor: c.accentTint },
  bubble: {
    maxWidth: '82%',
    gap: 4,
    paddingVertical: 8,
    paddingHorizontal: 12,
    borderRadius: 20,
    borderWidth: 1,
  },
  wide: { maxWidth: 560 },
  own: { borderColor: c.mine, backgroundColor: c.mine },
  theirs: { borderColor: c.line, backgroundColor: c.theirs },
  ownEnd: { borderBottomRightRadius: 6 },
  theirEnd: { borderBottomLeftRadius: 6 },
  bare: { paddingHorizontal: 0, borderColor: 'transparent', backgroundColor: 'transparent' },
  label: { marginLeft: 'auto', paddingVertical: 1, paddingHorizontal: 8, borderRadius: 10 },
  focused: { borderWidth: 2, paddingVertical: 7, paddingHorizontal: 11, borderColor: c.accent },
  sender: { ...type.caption, fontFamily: f.semibold },
  selectionLayer: { ...StyleSheet.absoluteFill, justifyContent: 'center', paddingLeft: 16 },
}));
