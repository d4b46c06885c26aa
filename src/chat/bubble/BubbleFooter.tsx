import { Text, View } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { RIGHT_TO_LEFT } from '@/i18n/character';
import { useT } from '@/i18n/translate';
import { onOwnBubble } from '@/theme/onOwnBubble';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { captionOf } from '../messageLabels';
import { StatusTicks } from '../StatusTicks';
import { clockTime } from '../timeTexts';
import { hasAttachment } from './Attachment';
import { FooterMarkers } from './FooterMarkers';

interface BubbleFooterProps {
  message: MessageRecord;
  status: string;
}

/** The time of the message, its markers and its delivery status. */
export function BubbleFooter({ message, status }: BubbleFooterProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const color = message.isOwn ? c.mineMeta : c.faint;
  return (
    <View style={[styles.footer, sharesLastLine(message, status) && styles.inCorner]}>
      {message.expiresAt && <Icon name="timer" size={12} color={color} />}
      <FooterMarkers message={message} />
      {status === 'failed' && (
        <Text style={[styles.text, { color: onOwnBubble(c, c.danger) }]}>
          {t('thread.notSent')}
        </Text>
      )}
      <Text style={[styles.text, { color }]}>{clockTime(message.createdAt)}</Text>
      {message.isOwn && <StatusTicks status={status} onBubble />}
    </View>
  );
}

/**
 * Invisible text at the end of a message, unbroken and as wide as the footer. It keeps the end of
 * the last line free for the footer, or starts a new line if there is no room.
 */
export function FooterRoom({ message, status }: BubbleFooterProps) {
  const t = useT();
  const styles = useStyles();
  if (!sharesLastLine(message, status)) return null;
  const { editedAt, expiresAt, starred, revokedAt, isOwn, createdAt } = message;
  const isEdited = editedAt && !revokedAt;
  const icons = [expiresAt, starred && !revokedAt, isOwn].filter(Boolean);
  const words = [...icons.map(() => ICON), isEdited && t('messages.edited'), clockTime(createdAt)];
  return (
    <Text aria-hidden style={styles.room}>
      {BREAK}
      {['  ', ...words.filter(Boolean)].join('  ').replaceAll(' ', UNBROKEN)}
    </Text>
  );
}

/**
 * Whether the footer is beside the end of the last line. It isn't if the footer is long, if there
 * is no text, or if the last line ends on the left, as in Urdu. On Android the line's own letters
 * decide that, in browsers the first letters of the whole text.
 */
function sharesLastLine(message: MessageRecord, status: string) {
  if (status === 'failed' || (hasAttachment(message) && !captionOf(message))) return false;
  const { content = '' } = message;
  const lastLine = content.slice(content.lastIndexOf('\n') + 1);
  return !ENDS_ON_THE_LEFT.test(content) && !ENDS_ON_THE_LEFT.test(lastLine);
}

/**
 * Text whose first letter is right-to-left, or that contains a control character which turns the
 * following text right-to-left.
 */
const ENDS_ON_THE_LEFT = new RegExp(`^\\P{L}*${RIGHT_TO_LEFT.source}|[\\u202b\\u202e\\u2067]`, 'u');

/**
 * A place for a line break. The left-to-right mark keeps the invisible text to the right of a last
 * word in Urdu.
 */
const BREAK = '\u200b\u200e';
const UNBROKEN = '\u00a0';
/** Spaces that are as wide as an icon of the footer. */
const ICON = '    ';

const useStyles = makeStyles((_c, type) => ({
  footer: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    columnGap: 4,
    marginLeft: 'auto',
  },
  inCorner: { position: 'absolute', right: 0, bottom: 0 },
  text: type.small,
  room: { ...type.small, color: 'transparent', userSelect: 'none' },
}));
