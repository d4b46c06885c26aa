/*
 * Draws one chat as a row with its picture, title, time of last activity, preview and unread
 * count. Unread messages brighten the texts, fill the badge and change the spoken label. The time
 * is shortened relative to the current time from useNow.
 */
import dayjs from 'dayjs';
import { Text, View } from 'react-native';
import { conversationPreview } from '@/chat/messageLabels';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';
import { activityTime, conversationTitle } from '@/messages/list/conversationRules';
import { useNow } from '@/ui/useNow';
import { Avatar } from '../kit/Avatar';
import { Badge } from '../kit/Badge';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { spacesStyles, useS } from '../kit/tokens';

interface DmRowProps {
  chat: ConversationRecord;
  /** The chat is open beside the list. */
  active: boolean;
  onPress: () => void;
}

export function DmRow({ chat, active, onPress }: DmRowProps) {
  // A group gets a fixed icon instead of an avatar. For other chats, the avatar's id falls back
  // from the other user's to the chat's own, as otherUser may be missing.
  const { id, conversationType, otherUser, lastMessage, unreadCount: count } = chat;
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const now = useNow();
  const name = conversationTitle(chat);

  return (
    <Hoverable
      testID="dm"
      aria-label={count > 0 ? t('spaces.dm.rowUnread', { name, count }) : name}
      aria-current={active}
      onPress={onPress}
      hoverStyle={active ? {} : undefined}
      style={[styles.row, active && styles.active]}
    >
      {conversationType === 'group' ? (
        <View style={styles.tile}>
          <Ico name="people" size={18} color={S.accentLight} />
        </View>
      ) : (
        <Avatar id={otherUser?.id ?? id} name={name} />
      )}
      <View style={styles.texts}>
        <View style={styles.line}>
          <Text numberOfLines={1} style={[styles.name, count > 0 && { color: S.text }]}>
            {name}
          </Text>
          <Text style={styles.time}>{shortTime(activityTime(chat), now)}</Text>
        </View>
        <Text numberOfLines={1} style={[styles.preview, count > 0 && { color: S.text2 }]}>
          {lastMessage ? conversationPreview(t, chat).text : t('spaces.dm.noMessages')}
        </Text>
      </View>
      <Badge count={count} />
    </Hoverable>
  );
}

/**
 * Gives the hour for today, the weekday for the last six days, and the day with its month before
 * that; an invalid time gives an empty text. If now is Wednesday 15:00, the limit is the previous
 * Thursday 15:00: Thursday 16:00 shows as Thu, but Thursday 14:00 as day and month. So a past day
 * is never shown with today's weekday.
 */
function shortTime(time: string, now: number): string {
  const at = dayjs(toMillis(time));
  if (!at.isValid()) return '';
  if (at.isSame(now, 'day')) return at.format('HH:mm');
  // The comparison is strict, so a time exactly six days ago already gets the day and month.
  return at.format(at.isAfter(dayjs(now).subtract(6, 'day')) ? 'ddd' : 'D MMM');
}

const useStyles = spacesStyles((S) => ({
  row: {
    minHeight: 54,
    marginHorizontal: 8,
    marginBottom: 2,
    paddingHorizontal: 8,
    borderRadius: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  active: { backgroundColor: S.active },
  tile: {
    width: 36,
    height: 36,
    borderRadius: 12,
    backgroundColor: S.active,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, gap: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flex: 1, color: S.text2, fontSize: 14.5, fontWeight: '600' },
  time: { color: S.text3, fontSize: 11 },
  preview: { color: S.text3, fontSize: 12.5 },
}));
