/*
 * Lists the versions of a message as cards in a sheet. `entries` alone drives it: null hides the
 * sheet, and the position in the array decides the tag of each card and which one is highlighted.
 * Nothing is sorted here, so a wrong order would put the wrong tags on the cards.
 */
import dayjs from 'dayjs';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Eyebrow } from '@/ui/Eyebrow';
import { Icon } from '@/ui/icons/Icon';
import { Rise } from '@/ui/motion/Rise';
import { ScrollArea } from '@/ui/ScrollArea';
import { Sheet } from '@/ui/Sheet';

interface Version {
  /**
   * Can be empty, for example for a picture without a caption; a notice in italics is then shown
   * instead.
   */
  text: string;
  /**
   * Also the React key of the card, so the versions of one message need different times.
   */
  at: string;
}

interface EditHistorySheetProps {
  /** The oldest first; null while the sheet is closed. */
  entries: Version[] | null;
  onClose: () => void;
}

/** All versions of an edited message. */
export function EditHistorySheet({ entries, onClose }: EditHistorySheetProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Is -1 while there are no entries, which matches no index.
  const last = (entries?.length ?? 0) - 1;

  // The last position is tested before the first, so a single version is tagged as current and not
  // as original. Four versions read original, edit 1, edit 2, current: the index serves as the
  // number of the edit because the original takes 0.
  const tagOf = (index: number) => {
    if (index === last) return t('messages.current');
    return index === 0 ? t('messages.original') : t('messages.editN', { n: index });
  };

  return (
    <Sheet visible={entries !== null} title={t('thread.editHistory')} onClose={onClose}>
      <View style={styles.note}>
        <Icon name="lock" size={15} color={c.muted} />
        <Text style={styles.noteText}>{t('messages.historyLocal')}</Text>
      </View>
      <ScrollArea style={styles.list} contentContainerStyle={styles.cards}>
        {entries?.map(({ text, at }, index) => (
          <Rise key={at} index={index} style={[styles.card, index === last && styles.current]}>
            <View style={styles.head}>
              <Eyebrow style={[styles.tag, index === last && styles.currentTag]}>
                {tagOf(index)}
              </Eyebrow>
              <Text style={styles.time}>{dayjs(toMillis(at)).format('D MMM, h:mm A')}</Text>
            </View>
            <Text style={text ? styles.text : styles.noCaption}>
              {text || t('messages.noCaption')}
            </Text>
          </Rise>
        ))}
      </ScrollArea>
    </Sheet>
  );
}

/**
 * `current` follows `card` in the style array and so replaces its border and background colours.
 * The list grows with its cards up to a height of 380.
 */
const useStyles = makeStyles((c, type) => ({
  note: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  noteText: { ...type.caption, flexShrink: 1 },
  list: { maxHeight: 380 },
  cards: { gap: 10 },
  card: {
    gap: 6,
    padding: 12,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.raised,
  },
  current: { borderColor: c.accentLine, backgroundColor: c.accentTint },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  tag: { flexShrink: 1 },
  currentTag: { color: c.accentText },
  time: type.small,
  text: type.body,
  noCaption: { ...type.body, fontStyle: 'italic', color: c.faint },
}));
