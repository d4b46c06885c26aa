/*
 * Fits a one-line status into whatever width the chat header leaves. The row reports its room and
 * an invisible copy of the text reports its natural width. From these two, `free` tells how much
 * is left over, which decides whether the lock is drawn and whether the short text is used. A new
 * text is measured again, and the copy disappears once its width is known.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { usePresence } from '@/messages/presence/usePresence';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { OnlineDot } from '@/ui/OnlineDot';
import { useNow } from '@/ui/useNow';
import { useConversationMute } from '../muteStore';
import { statusText } from './statusText';

interface StatusLineProps {
  conversation: ConversationRecord;
  typists: string[];
}

/**
 * Together with the gap, one icon takes 17 of the row's width.
 */
const MARK_SIZE = 12;
const GAP = 5;

/**
 * Shows who is typing or online. If a narrow phone has too little room, the lock is hidden first,
 * then the text gets shorter.
 */
export function StatusLine({ conversation, typists }: StatusLineProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const presence = usePresence(conversation.otherUser?.id);
  const { isMuted } = useConversationMute(conversation.id);
  const now = useNow();
  // Starts as infinite so that nothing is hidden or shortened before the first layout has reported
  // a real width.
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY);
  // The width is stored with the text it belongs to, so that a width measured for an earlier
  // status is never applied to a new one.
  const [measured, setMeasured] = useState({ text: '', width: 0 });

  const isTyping = typists.length > 0;
  const text = statusText(t, conversation, typists, presence, now);
  const isMeasured = measured.text === text;
  // An unmeasured text counts as 0 wide, so the full text is tried first. With a room of 150, a
  // text of 120 and the mute icon, 150 - 120 - 17 leaves 13: too little for the lock, which needs
  // 17, but enough for the full text. With a room of 130 the result is -7 and the short text is
  // used.
  const free = room - (isMeasured ? measured.width : 0) - (isMuted ? MARK_SIZE + GAP : 0);
  // Typing and being online take the place of the lock, and chats without an `otherUser` have
  // none.
  const hasLock = !isTyping && !presence.online && conversation.otherUser;

  return (
    <View onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.width)}>
      <MotionView key={text} style={[styles.status, fadeIn, lasting(220)]}>
        {!isTyping && presence.online && <OnlineDot size={10} cutout={c.panel} />}
        {hasLock && free >= MARK_SIZE + GAP && (
          <Icon name="lock" size={MARK_SIZE} color={c.muted} />
        )}
        {isMuted && <Icon name="bellOff" size={MARK_SIZE} color={c.muted} />}
        <Text numberOfLines={1} style={[styles.text, isTyping && styles.typing]}>
          {free < 0 ? statusText(t, conversation, typists, presence, now, true) : text}
        </Text>
      </MotionView>
      {!isMeasured && (
        <View aria-hidden style={styles.measure}>
          <Text
            style={styles.text}
            onLayout={({ nativeEvent }) => setMeasured({ text, width: nativeEvent.layout.width })}
          >
            {text}
          </Text>
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  status: { flexDirection: 'row', alignItems: 'center', gap: GAP },
  text: { ...type.caption, flexShrink: 1 },
  typing: { color: c.accentText },
  /** Lets the text take its full width for one frame, in which it is measured. */
  measure: { position: 'absolute', width: 1000, flexDirection: 'row', opacity: 0 },
}));
