/*
 * Draws one starred message: the sender and the time above, then a bubble with an unstar button
 * beside it. The row looks up its chat in the chats store by the message's conversationId. That
 * result decides whether a chat name can be shown and whether the bubble can be pressed. isOwn
 * picks the side and the colours, and presses are handed to the parent, which does the work.
 */
import { Text, View } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationTitle } from '@/messages/list/conversationRules';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { Rise } from '@/ui/motion/Rise';
import { Pressy } from '@/ui/Pressy';
import { useNow } from '@/ui/useNow';
import { ForwardedLabel } from '../bubble/ForwardedLabel';
import { IconLine } from '../bubble/IconLine';
import { spokenMessage } from '../bubble/spokenMessage';
import { typeLabel } from '../messageLabels';
import { listTime } from '../timeTexts';

interface StarredMessageProps {
  message: MessageRecord;
  /**
   * Position in the list, counted from 0.
   */
  index: number;
  enters: boolean;
  /** Whether to show the name of the message's chat. */
  showsChat: boolean;
  onPress: () => void;
  /**
   * The row only reports the press. It disappears once the parent has saved the change and passed
   * a new list.
   */
  onUnstar: () => void;
}

/**
 * The two actions differ when the chat is not in the store: the bubble is disabled, but the star
 * button still works, so such a message can be taken off the list.
 */
export function StarredMessage({
  message,
  index,
  enters,
  showsChat,
  onPress,
  onUnstar,
}: StarredMessageProps) {
  const { isOwn, conversationId, messageType, content, createdAt, status } = message;
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const now = useNow();
  // Returns the stored record itself, not a copy, so changes to other chats give the same result
  // here and need no redraw. Undefined when the chat is not in the store.
  const conversation = useChatsStore(({ conversations }) =>
    conversations.find(({ id }) => id === conversationId),
  );

  // The index is capped: row 3 passes 3, while rows 10 and 40 both pass 10. A row far down a long
  // list so gets no larger value than the eleventh.
  return (
    <Rise index={Math.min(index, 10)} enters={enters} style={styles.block}>
      <View style={styles.meta}>
        <Text numberOfLines={1} style={styles.sender}>
          {isOwn ? t('common.you') : message.senderName || t('common.someone')}
          {showsChat && conversation && (
            <Text style={styles.chat}>{`  ›  ${conversationTitle(conversation)}`}</Text>
          )}
        </Text>
        <Text style={styles.time}>{listTime(t, createdAt, now)}</Text>
      </View>
      <View style={[styles.line, isOwn && styles.ownLine]}>
        <Pressy
          aria-label={spokenMessage(t, message, status)}
          accessibilityHint={conversation && t('starred.openHint')}
          // The message of a group that was left can't be opened in its chat.
          disabled={!conversation}
          onPress={onPress}
          scaleTo={0.98}
          style={[styles.bubble, isOwn ? styles.own : styles.theirs]}
        >
          <ForwardedLabel hops={message.forwardCount} isOwn={isOwn} />
          <IconLine {...typeLabel(t, messageType, content)} isOwn={isOwn} numberOfLines={4} />
          <View style={styles.footer}>
            <Icon name="starFilled" size={12} color={isOwn ? c.mineMeta : c.accentText} />
            {message.editedAt && (
              <Text style={[styles.edited, isOwn && styles.ownEdited]}>{t('messages.edited')}</Text>
            )}
          </View>
        </Pressy>
        <IconButton icon="star" label={t('thread.unstar')} size={36} onPress={onUnstar} />
      </View>
    </Rise>
  );
}

/**
 * ownLine reverses the row, which puts an own bubble at the far side with its star button on the
 * inner side, without a second order in the markup. The bubble's maximum width and flexShrink keep
 * room for that button beside long texts. In the component, ownEdited follows edited in the style
 * array, so its colour wins.
 */
const useStyles = makeStyles((c, type, f) => ({
  block: { gap: 6, paddingHorizontal: 20, paddingVertical: 10 },
  meta: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  sender: { ...type.caption, flex: 1, fontFamily: f.semibold, color: c.text },
  chat: { fontFamily: f.body, color: c.muted },
  time: { ...type.caption, color: c.faint },
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  ownLine: { flexDirection: 'row-reverse' },
  bubble: {
    maxWidth: '88%',
    flexShrink: 1,
    gap: 4,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: 20,
    borderWidth: 1,
  },
  own: { borderColor: c.mine, backgroundColor: c.mine },
  theirs: { borderColor: c.line, backgroundColor: c.theirs },
  footer: { flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-end', gap: 5 },
  edited: { ...type.caption, fontStyle: 'italic' },
  ownEdited: { color: c.mineMeta },
}));
