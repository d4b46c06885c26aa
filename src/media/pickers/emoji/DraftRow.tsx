import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pressy } from '@/ui/Pressy';

/**
 * The end of the text that is being written, and a key to delete its last character without the
 * keyboard.
 */
export function DraftRow({ text, onBackspace }: { text: string; onBackspace?: () => void }) {
  const t = useT();
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <Text
        numberOfLines={1}
        ellipsizeMode="head"
        style={[styles.text, text === '' ? styles.placeholder : styles.endInSight]}
      >
        {text === '' ? t('thread.placeholder') : `${LEFT_TO_RIGHT}${text}${LEFT_TO_RIGHT}`}
      </Text>
      {onBackspace && text !== '' && (
        <Pressy
          onPress={onBackspace}
          onLongPress={onBackspace}
          delayLongPress={250}
          hitSlop={8}
          aria-label={t('stickers.backspace')}
          style={styles.key}
        >
          <Text style={styles.keySign}>⌫</Text>
        </Pressy>
      )}
    </View>
  );
}

const LEFT_TO_RIGHT = '\u200e';

const useStyles = makeStyles((c, type) => ({
  row: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    borderRadius: 14,
    backgroundColor: c.field,
  },
  text: { ...type.body, flex: 1 },
  // Browsers cut off a line at the end of its writing direction. This keeps the end of the text
  // visible.
  endInSight: { writingDirection: 'rtl', textAlign: 'left' },
  placeholder: { color: c.faint },
  key: { padding: 4, borderRadius: 8 },
  keySign: { fontSize: 20, color: c.muted },
}));
