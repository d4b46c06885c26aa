/*
 * Builds the list of actions that fit one message and closes the sheet when one is picked. What
 * appears depends on three things: the state of the message, the callbacks the parent passed, and
 * the permission checks in `messaging`. Each choice runs through `closing`, which first closes the
 * sheet and then acts on the message it was rendered with. Selection and forwarding are handed to
 * `messaging`, while copying and deleting go to the shared message commands.
 */
import { Text, View } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { zoomIn } from '@/ui/motion/entering';
import { MotionView, startingAfter } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { Sheet } from '@/ui/Sheet';
import { SheetRow } from '@/ui/SheetRow';
import { askToDelete, copyMessage } from './messageCommands';
import type { ChatMessaging } from './useChatMessaging';

/**
 * Shown in this order. Each emoji also serves as the React key of its button, so the list must not
 * hold duplicates.
 */
export const QUICK_REACTIONS = ['❤️', '😂', '👍', '🔥', '😮', '🙏'];

interface MessageActionSheetProps {
  /** Null while the sheet is closed. */
  message: MessageRecord | null;
  /**
   * Besides running actions, it decides through `canEdit` and `canDeleteEveryone` whether two of
   * the rows appear.
   */
  messaging: ChatMessaging;
  /** `onReply` and `onEdit` are missing for people who may only read. */
  onReply?: (message: MessageRecord) => void;
  /**
   * Passing it is not enough for the row to appear: `messaging.canEdit` must also accept the
   * message.
   */
  onEdit?: (message: MessageRecord) => void;
  /** Missing in groups that were deleted or that the person has left. */
  onReact?: (message: MessageRecord, emoji: string) => void;
  /**
   * Runs before the picked action, so the parent may already have cleared its message when the
   * action starts.
   */
  onClose: () => void;
}

/** The actions for one message. */
export function MessageActionSheet({ message, ...props }: MessageActionSheetProps) {
  return (
    <Sheet visible={message !== null} onClose={props.onClose} scroll>
      {message && <Actions message={message} {...props} />}
    </Sheet>
  );
}

/**
 * Rendered only with a message, which is why the type narrows `message` to non-null and the
 * handlers need no null check.
 */
function Actions(props: MessageActionSheetProps & { message: MessageRecord }) {
  const { message, messaging, onReply, onEdit, onReact, onClose } = props;
  const t = useT();
  // A set `revokedAt` removes the whole first group of rows. What can remain is selecting,
  // deleting for oneself and, if `messaging` allows it, deleting for everyone.
  const { messageType, content, status, revokedAt, editedAt, starred } = message;
  const isSystem = messageType === 'system';
  // An unavailable message can be neither reacted to nor forwarded, but it can still be starred,
  // selected and deleted.
  const isReadable = messageType !== 'unavailable';

  // Returns a handler instead of running at once, so it can be given straight to `onPress`. The
  // reactions call the result immediately, because the emoji is known only at the press. Closing
  // first means that an action which opens a dialog or another sheet does so after this one was
  // told to close. The action still has its message, since it was captured at render.
  const closing = (action: () => void) => () => {
    onClose();
    action();
  };

  return (
    <View>
      {!revokedAt && (
        <>
          {onReact && isReadable && status !== 'failed' && (
            <Reactions onPress={(emoji) => closing(() => onReact(message, emoji))()} />
          )}
          {onReply && (
            <SheetRow
              icon="reply"
              label={t('thread.reply')}
              onPress={closing(() => onReply(message))}
            />
          )}
          {onEdit && messaging.canEdit(message) && (
            <SheetRow
              icon="edit"
              label={t('thread.edit')}
              onPress={closing(() => onEdit(message))}
            />
          )}
          {isReadable && !isSystem && (
            <SheetRow
              icon="forward"
              label={t('thread.forward')}
              onPress={closing(() => messaging.openForward([message]))}
            />
          )}
          {!isSystem && (
            <SheetRow
              icon="star"
              label={t(starred ? 'thread.unstar' : 'thread.star')}
              tone="brass"
              onPress={closing(() => messaging.toggleStar([message]))}
            />
          )}
          {editedAt && (
            <SheetRow
              icon="clock"
              label={t('thread.editHistory')}
              onPress={closing(() => messaging.showHistory(message))}
            />
          )}
          {messageType === 'text' && content && (
            <SheetRow
              icon="copy"
              label={t('thread.copy')}
              onPress={closing(() => copyMessage(message))}
            />
          )}
        </>
      )}
      {!isSystem && (
        <SheetRow
          icon="checkCircle"
          label={t('thread.select')}
          onPress={closing(() => messaging.startSelect(message))}
        />
      )}
      <SheetRow
        icon="trash"
        label={t('thread.deleteForMe')}
        tone="ember"
        onPress={closing(() => askToDelete(message, false))}
      />
      {messaging.canDeleteEveryone(message) && (
        <SheetRow
          icon="trash"
          label={t('thread.deleteForEveryone')}
          tone="ember"
          onPress={closing(() => askToDelete(message, true))}
        />
      )}
    </View>
  );
}

/**
 * The buttons zoom in one after another: with six emoji and a step of 35, the delays run from 0 to
 * 175.
 */
function Reactions({ onPress }: { onPress: (emoji: string) => void }) {
  const t = useT();
  const styles = useStyles();
  return (
    <View style={styles.reactions}>
      {QUICK_REACTIONS.map((emoji, index) => (
        <MotionView key={emoji} style={[styles.place, zoomIn, startingAfter(index * 35)]}>
          <Pressy
            onPress={() => onPress(emoji)}
            aria-label={t('thread.react', { emoji })}
            scaleTo={0.8}
            hoverStyle={styles.hovered}
            style={styles.reaction}
          >
            <Text allowFontScaling={false} style={styles.emoji}>
              {emoji}
            </Text>
          </Pressy>
        </MotionView>
      ))}
    </View>
  );
}

/**
 * Six places of 48 take 288, so at the full width of 420 the remaining 132 is spread over five
 * gaps of 26.4. In a row narrower than 288 the places shrink, and `aspectRatio` keeps each button
 * as high as it is wide. The radius of 24 is half the full width, which makes the buttons round.
 */
const useStyles = makeStyles((c) => ({
  reactions: {
    maxWidth: 420,
    flexDirection: 'row',
    justifyContent: 'space-between',
    marginBottom: 10,
  },
  place: { width: 48, flexShrink: 1 },
  reaction: {
    aspectRatio: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 24,
    backgroundColor: c.raised,
  },
  hovered: { backgroundColor: c.field },
  emoji: { fontSize: 24, lineHeight: 32 },
}));
