/*
 * Shows the messages that a search has matched as a headed block of pressable rows. MessageMatches
 * pairs a message with its conversation by id and hands both to Match, which works out the title,
 * the snippet and the time. A press goes back up through onOpen with the whole message, so the
 * parent decides where it leads. The block keeps no state of its own and redraws from its props.
 */
import { Text, View } from 'react-native';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { conversationTitle } from '@/messages/list/conversationRules';
import { HighlightedText } from '@/messages/search/HighlightedText';
import { makeSnippet } from '@/messages/search/searchRules';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Eyebrow } from '@/ui/Eyebrow';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';
import { useNow } from '@/ui/useNow';
import { listTime } from '../timeTexts';

interface MessageMatchesProps {
  messages: MessageRecord[];
  query: string;
  conversations: ConversationRecord[];
  onOpen: (message: MessageRecord) => void;
}

/** Messages that a search has found on this device, below the chats that it has found. */
export function MessageMatches({ messages, query, conversations, onOpen }: MessageMatchesProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Stays below the hooks, because React needs the same hooks in the same order at every render.
  // Without matches the heading goes too, so no empty section is left behind.
  if (messages.length === 0) return null;
  return (
    <View>
      <View style={styles.heading}>
        <Icon name="lock" size={13} color={c.faint} />
        <Eyebrow style={styles.headingText}>{t('chats.messagesOnDevice')}</Eyebrow>
      </View>
      {messages.map((message) => (
        <Match
          key={message.id}
          message={message}
          query={query}
          conversation={conversations.find(({ id }) => id === message.conversationId)}
          onPress={() => onOpen(message)}
        />
      ))}
    </View>
  );
}

interface MatchProps {
  message: MessageRecord;
  query: string;
  /**
   * Undefined when the list has no conversation with the message's conversationId. The row is
   * still drawn then, with a general title and no sender.
   */
  conversation?: ConversationRecord;
  onPress: () => void;
}

function Match({ message, query, conversation, onPress }: MatchProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const sender = message.isOwn ? t('common.you') : message.senderName;
  // The last operand is the sender itself, so the result is a string or something falsy, not a
  // plain boolean. A missing or empty name therefore also drops the prefix, which avoids a row
  // that starts with a bare colon.
  const showsSender =
    conversation?.conversationType === 'group' && message.messageType !== 'system' && sender;
  const snippet = makeSnippet(message.content ?? '', query);
  const title = conversation ? conversationTitle(conversation) : t('chats.title');
  // useNow is a hook although it is called inside an argument, so this line must not move into a
  // condition or below an early return.
  const time = listTime(t, message.createdAt, useNow());
  // In a group, the sender Ann and the snippet "see you at noon" give "Ann: see you at noon"; in a
  // direct chat only the snippet remains. The same text is drawn and put into the spoken label.
  const text = showsSender ? `${sender}: ${snippet}` : snippet;
  return (
    <Pressy
      aria-label={[title, text, time].join(', ')}
      onPress={onPress}
      scaleTo={0.98}
      hoverStyle={styles.hovered}
      style={styles.match}
    >
      <View style={styles.tile}>
        <Icon name="search" size={18} color={c.accentText} />
      </View>
      <View style={styles.lines}>
        <View style={styles.line}>
          <Text numberOfLines={1} style={styles.title}>
            {title}
          </Text>
          <Text style={styles.time}>{time}</Text>
        </View>
        <HighlightedText text={text} query={query} numberOfLines={2} style={styles.text} />
      </View>
    </Pressy>
  );
}

const useStyles = makeStyles((c, type) => ({
  heading: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 20,
    paddingTop: 18,
    paddingBottom: 8,
  },
  headingText: { flexShrink: 1 },
  match: {
    flexDirection: 'row',
    gap: 13,
    marginHorizontal: 8,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: 16,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  tile: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: c.raised,
  },
  lines: { flex: 1, minWidth: 0, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { ...type.name, flex: 1 },
  time: { ...type.caption, color: c.faint },
  text: type.bodyMuted,
}));
