/*
 * Shows the quoted message inside a reply: the sender, if known, on one line and at most two lines
 * of text. Pressing it runs the caller's handler, and screen readers get both parts as one label.
 */
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pressy } from '@/ui/Pressy';
import { quoteText } from '../messageLabels';

interface ReplyQuoteProps {
  /** The sender of the quoted message, or null if that message is not loaded. */
  from?: string | null;
  /**
   * Goes through quoteText before it is shown or read aloud, so it isn't necessarily the text on
   * the screen.
   */
  preview: string;
  isOwn: boolean;
  /**
   * If it is left out, the quote is shown but can't be pressed.
   */
  onPress?: () => void;
}

export function ReplyQuote({ from, preview, isOwn, onPress }: ReplyQuoteProps) {
  const styles = useStyles();
  const text = quoteText(useT(), preview);
  return (
    <Pressy
      disabled={!onPress}
      onPress={onPress}
      aria-label={from ? `${from}: ${text}` : text}
      style={[styles.box, isOwn && styles.ownBox]}
    >
      {from && (
        <Text numberOfLines={1} style={[styles.from, isOwn && styles.ownFrom]}>
          {from}
        </Text>
      )}
      <Text numberOfLines={2} style={[styles.preview, isOwn && styles.ownPreview]}>
        {text}
      </Text>
    </Pressy>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  box: {
    paddingVertical: 6,
    paddingHorizontal: 10,
    borderRadius: 8,
    borderLeftWidth: 3,
    borderLeftColor: c.accent,
    backgroundColor: c.tint2,
  },
  ownBox: { backgroundColor: 'rgba(0,0,0,0.16)' },
  from: { ...type.caption, fontFamily: f.semibold, color: c.accentText },
  ownFrom: { color: c.onMine },
  preview: type.caption,
  ownPreview: { color: c.mineMeta },
}));
