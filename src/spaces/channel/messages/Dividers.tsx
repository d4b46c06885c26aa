/*
 * Draws the two separators that MessageItem puts above a message: a date between two lines, and a
 * red line that ends in a label. The lines share one style with flex 1, so they fill whatever
 * width the text leaves.
 */
import dayjs from 'dayjs';
import { Text, View } from 'react-native';
import { useLanguageStore, useT } from '@/i18n/translate';
import { spacesStyles } from '../../kit/tokens';

/**
 * The language only changes the name of the month. The order is fixed, as in "March 5, 2025", and
 * the day is that of the device's time zone.
 */
export function DayDivider({ iso }: { iso: string }) {
  const styles = useStyles();
  const language = useLanguageStore((state) => state.language);
  return (
    <View style={styles.day}>
      <View style={styles.line} />
      <Text style={styles.date}>{dayjs(iso).locale(language).format('MMMM D, YYYY')}</Text>
      <View style={styles.line} />
    </View>
  );
}

/** Shown above the first message that was unread when the channel was opened. */
export function NewDivider() {
  const t = useT();
  const styles = useStyles();
  return (
    <View style={styles.new}>
      <View style={[styles.line, styles.red]} />
      <Text style={styles.label}>{t('spaces.msg.new')}</Text>
    </View>
  );
}

/**
 * The red style follows the line style in NewDivider, so it replaces the color and keeps the size.
 */
const useStyles = spacesStyles((S) => ({
  day: {
    paddingHorizontal: 16,
    paddingTop: 20,
    paddingBottom: 6,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  line: { flex: 1, height: 1, backgroundColor: S.borderLight },
  date: { color: S.text3, fontSize: 12, fontWeight: '600' },
  new: { paddingHorizontal: 16, paddingTop: 6, flexDirection: 'row', alignItems: 'center' },
  red: { backgroundColor: S.danger },
  label: {
    paddingHorizontal: 5,
    paddingVertical: 1,
    borderRadius: 4,
    backgroundColor: S.dangerFill,
    color: S.onDanger,
    fontSize: 10,
    fontWeight: '700',
  },
}));
