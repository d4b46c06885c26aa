/*
 * Picks how the content of a message is drawn. Revoked and unavailable messages return early with
 * a single quiet line, so their attachment or caption is not rendered. Otherwise the body has up
 * to two parts: an attachment, or a labelled icon line for other non-text types, and then the
 * words, which are the content of a text message or the caption of another type. The footer room
 * travels with whichever text comes last.
 */
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { HighlightedText } from '@/messages/search/HighlightedText';
import { onOwnBubble } from '@/theme/onOwnBubble';
import { makeStyles } from '@/theme/ThemeProvider';
import { captionOf, typeLabel, unreadableLabel } from '../messageLabels';
import { Attachment, hasAttachment } from './Attachment';
import { FooterRoom } from './BubbleFooter';
import { IconLine } from './IconLine';
import { RevokedBody } from './RevokedBody';

interface BubbleBodyProps {
  message: MessageRecord;
  status: string;
  highlight?: string | null;
  mentions?: string[];
  selfName?: string;
  wide?: boolean;
  onLongPress: (message: MessageRecord) => void;
}

/** The content of a message: its text or attachment, or why it can't be shown. */
export function BubbleBody(props: BubbleBodyProps) {
  const { message, status, highlight, mentions, selfName } = props;
  const t = useT();
  const styles = useStyles();
  const { messageType, content = '', isOwn, revokedAt } = message;
  // Rendered at most once, inside the last text, so that it reserves space where that text ends.
  // An icon line takes it only if no words follow. An attachment without a caption gets none,
  // because the footer isn't in the corner there.
  const footerRoom = <FooterRoom message={message} status={status} />;

  if (revokedAt) return <RevokedBody isOwn={isOwn}>{footerRoom}</RevokedBody>;
  if (messageType === 'unavailable')
    return (
      <IconLine icon="lock" text={unreadableLabel(t, content)} isOwn={isOwn} isQuiet>
        {footerRoom}
      </IconLine>
    );

  const isText = messageType === 'text';
  const words = isText ? content : captionOf(message);
  return (
    <>
      {hasAttachment(message) ? (
        <Attachment {...props} />
      ) : (
        !isText && (
          <IconLine {...typeLabel(t, messageType, content)} isOwn={isOwn}>
            {!words && footerRoom}
          </IconLine>
        )
      )}
      {words && (
        <HighlightedText
          text={words}
          query={highlight}
          mentions={mentions}
          selfName={selfName}
          style={[styles.text, isOwn && styles.ownText]}
          highlightStyle={isOwn && styles.ownHighlight}
        >
          {footerRoom}
        </HighlightedText>
      )}
    </>
  );
}

const useStyles = makeStyles((c, type) => ({
  text: type.body,
  ownText: { color: c.onMine },
  ownHighlight: { color: onOwnBubble(c, c.accent) },
}));
