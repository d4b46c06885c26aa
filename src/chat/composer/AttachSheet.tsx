/*
 * Offers the kinds of attachment as a grid of coloured discs in a sheet. It only reports the
 * chosen kind: opening pickers and composers, and closing the sheet after a choice, is up to the
 * parent. The grid is drawn from one table, so its entries share the same layout and behaviour.
 */
import { Text, View } from 'react-native';
import { type TextKey, useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Pop } from '@/ui/motion/Pop';
import { Pressy } from '@/ui/Pressy';
import { Sheet } from '@/ui/Sheet';

/**
 * Kinds that are picked as a file. Each needs an entry in PICKERS of AttachButtons.
 */
export type FileKind = 'library' | 'camera' | 'document' | 'audio';
/**
 * Kinds that are filled in with a composer. AttachButtons renders one for each, and a kind without
 * one would close the sheet and then show nothing.
 */
export type CardKind = 'location' | 'contact' | 'poll' | 'event';
export type AttachKind = FileKind | CardKind;

interface AttachSheetProps {
  visible: boolean;
  onClose: () => void;
  /**
   * Called without closing the sheet, so the handler has to set visible to false itself.
   */
  onChoose: (source: AttachKind) => void;
}

interface Entry {
  source: AttachKind;
  icon: IconName;
  /**
   * A key and not a text, so it is translated at render time. The result is both the visible label
   * and the name for screen readers.
   */
  label: TextKey;
  colour: string;
}

/**
 * The order here is the order on the screen. Cells are a quarter of the width, so these eight fill
 * two rows of four, and a ninth would start a third row. The delay grows by 35 per entry, so the
 * last one appears after 7 * 35 = 245 ms. Each source must be unique, because it is also the React
 * key.
 */
const ENTRIES: Entry[] = [
  { source: 'library', icon: 'image', label: 'attach.gallery', colour: '#7A4F8C' },
  { source: 'camera', icon: 'camera', label: 'thread.camera', colour: '#B5432A' },
  { source: 'location', icon: 'mapPin', label: 'attach.location', colour: '#2F7350' },
  { source: 'contact', icon: 'contactCard', label: 'attach.contact', colour: '#2E6F7A' },
  { source: 'document', icon: 'file', label: 'thread.document', colour: '#3F5A73' },
  { source: 'audio', icon: 'music', label: 'attach.audio', colour: '#8A5F1E' },
  { source: 'poll', icon: 'poll', label: 'attach.poll', colour: '#5E6B2A' },
  { source: 'event', icon: 'calendar', label: 'attach.event', colour: '#9A3F5F' },
];

/** Lists what can be sent besides text. */
export function AttachSheet({ visible, onClose, onChoose }: AttachSheetProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <Sheet visible={visible} onClose={onClose} title={t('thread.share')} anchor={ANCHOR}>
      <View style={styles.grid}>
        {ENTRIES.map(({ source, icon, label, colour }, index) => (
          <Pop key={source} delay={index * 35} style={styles.cell}>
            <Pressy
              onPress={() => onChoose(source)}
              aria-label={t(label)}
              scaleTo={0.92}
              style={styles.entry}
            >
              <View style={[styles.disc, { backgroundColor: colour }]}>
                <Icon name={icon} size={24} color={ON_COLOUR} />
              </View>
              <Text numberOfLines={2} maxFontSizeMultiplier={1.4} style={styles.label}>
                {t(label)}
              </Text>
            </Pressy>
          </Pop>
        ))}
      </View>
      <View style={styles.note}>
        <Icon name="lock" size={14} color={c.muted} />
        <Text style={styles.noteText}>{t('thread.filesEncrypted')}</Text>
      </View>
    </Sheet>
  );
}

/** Places the sheet above the button that opens it. */
const ANCHOR = { width: 400, bottom: 78, right: 72 };
/**
 * Fixed instead of taken from the theme, because the disc colours behind the icons are the same in
 * each theme too.
 */
const ON_COLOUR = '#F4EEE1';

/**
 * The disc's radius is half of its size, which makes it round. The label may wrap to two lines,
 * and its font scaling is capped at 1.4 so that large system fonts still fit the narrow cells.
 */
const useStyles = makeStyles((c, type) => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap', rowGap: 14 },
  cell: { width: '25%' },
  entry: { alignItems: 'center', gap: 6, paddingVertical: 4, borderRadius: 14 },
  disc: {
    width: 54,
    height: 54,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 27,
  },
  label: { ...type.caption, textAlign: 'center', color: c.text },
  note: { flexDirection: 'row', gap: 8, paddingHorizontal: 6 },
  noteText: { ...type.caption, flex: 1 },
}));
