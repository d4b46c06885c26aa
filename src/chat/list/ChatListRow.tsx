import { Text, View } from 'react-native';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { conversationTitle } from '@/messages/list/conversationRules';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Badge } from '@/ui/Badge';
import { Icon } from '@/ui/icons/Icon';
import { Rise } from '@/ui/motion/Rise';
import { Pressy } from '@/ui/Pressy';
import { useNow } from '@/ui/useNow';
import { conversationPreview, type MessageLabel, spokenTicks } from '../messageLabels';
import { StatusTicks } from '../StatusTicks';
import { listTime } from '../timeTexts';
import { ChatMarkers } from './ChatMarkers';
import { useChatMarks } from './useChatMarks';

interface ChatListRowProps {
  conversation: ConversationRecord;
  /** Rows of a new list enter one after another. */
  index?: number;
  enters?: boolean;
  /** Whether the chat is open beside the list. */
  selected?: boolean;
  onPress: () => void;
  onLongPress?: () => void;
}

/** A chat with its name, its last message and time, and its unread count. */
export function ChatListRow({
  conversation,
  index = 0,
  enters = true,
  selected = false,
  onPress,
  onLongPress,
}: ChatListRowProps) {
  const { id, conversationType, unreadCount, lastMessage, hasLeft } = conversation;
  const t = useT();
  const styles = useStyles();
  const now = useNow();
  const marks = useChatMarks(conversation);
  const draft = useChatPrefsStore(({ drafts }) => drafts[id]);
  const isMarked = useChatPrefsStore(({ markedUnread }) => Boolean(markedUnread[id]));

  const name = conversationTitle(conversation);
  const time = listTime(t, lastMessage?.createdAt, now);
  const shownDraft = selected || hasLeft ? undefined : draft?.replace(/\s+/g, ' ');
  const isGroup = conversationType === 'group';
  const hasNews = unreadCount > 0;
  const preview = conversationPreview(t, conversation);

  const spoken = [
    hasNews ? t('chats.unreadA11y', { name, count: unreadCount }) : name,
    !hasNews && isMarked && t('chats.markedUnread'),
    shownDraft ? `${t('chats.draft')} ${shownDraft}` : preview.text,
    time,
    !shownDraft && spokenTicks(t, lastMessage?.status),
    ...marks.map(({ label }) => label),
  ];

  return (
    <Rise index={index} enters={enters}>
      <Pressy
        aria-label={spoken.filter(Boolean).join(', ')}
        accessibilityHint={onLongPress && t('chats.longPressHint')}
        testID="chat"
        aria-current={selected}
        accessibilityState={{ selected }}
        onPress={onPress}
        onLongPress={onLongPress}
        scaleTo={0.98}
        hoverStyle={!selected && styles.hovered}
        style={[styles.row, selected && styles.selected]}
      >
        {selected && <View style={styles.bar} />}
        <Avatar name={name} size={52} square={isGroup} icon={isGroup ? 'users' : undefined} />
        <View style={styles.lines}>
          <View style={styles.line}>
            <Text numberOfLines={1} style={[styles.name, (hasNews || isMarked) && styles.newName]}>
              {name}
            </Text>
            <ChatMarkers marks={marks} />
            <Text style={[styles.time, hasNews && styles.newTime]}>{time}</Text>
          </View>
          <View style={styles.line}>
            {shownDraft ? (
              <Text numberOfLines={1} style={styles.preview}>
                <Text style={styles.draft}>{t('chats.draft')} </Text>
                {shownDraft}
              </Text>
            ) : (
              <LastMessageLine conversation={conversation} preview={preview} />
            )}
            {!selected && hasNews && <Badge count={unreadCount} />}
            {!selected && !hasNews && isMarked && <View style={styles.dot} />}
          </View>
        </View>
      </Pressy>
    </Rise>
  );
}

interface LastMessageLineProps {
  conversation: ConversationRecord;
  preview: MessageLabel;
}

function LastMessageLine({ conversation, preview }: LastMessageLineProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const { lastMessage, unreadCount } = conversation;
  const { icon, text } = preview;
  const hasNews = unreadCount > 0;
  return (
    <>
      {lastMessage?.isOwn && lastMessage.messageType !== 'system' && (
        <StatusTicks status={lastMessage.status ?? 'sent'} />
      )}
      {icon && <Icon name={icon} size={15} color={hasNews ? c.text : c.faint} />}
      <Text numberOfLines={1} style={[styles.preview, hasNews && styles.newPreview]}>
        {text}
      </Text>
    </>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  row: {
    minHeight: 76,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 13,
    marginHorizontal: 8,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: 18,
    // Inside the row, because the scroller would cut off an outline around it.
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  selected: { backgroundColor: c.raised },
  bar: {
    position: 'absolute',
    left: 0,
    top: 14,
    bottom: 14,
    width: 4,
    borderRadius: 2,
    backgroundColor: c.accent,
  },
  lines: { flex: 1, minWidth: 0, gap: 3 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { ...type.name, flex: 1 },
  newName: { fontFamily: f.bold },
  time: { ...type.caption, marginLeft: 2, color: c.faint },
  newTime: { color: c.accentText },
  preview: { ...type.bodyMuted, flex: 1 },
  newPreview: { color: c.text },
  draft: { color: c.danger },
  dot: { width: 12, height: 12, borderRadius: 6, backgroundColor: c.accent },
}));
