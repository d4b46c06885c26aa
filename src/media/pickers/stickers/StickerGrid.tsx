/*
 * Shows stickers four to a row in a scrolling area, optionally with a first cell that makes one
 * from a photo. It keeps no state of its own: the parent passes the items and receives taps and
 * long presses with the item concerned. The props from `gridKeys` and `cellKeys` belong together,
 * since on the web the first makes the grid a single Tab stop and the second takes the buttons out
 * of the Tab order.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { useReducedMotion } from '@/ui/motion/engine';
import { Pop } from '@/ui/motion/Pop';
import { Pressy } from '@/ui/Pressy';
import { ScrollArea } from '@/ui/ScrollArea';
import { cellKeys, gridKeys } from '../gridKeys';
import { stickerSource } from './stickerSource';
import { itemKey, type StickerItem } from './stickerStore';

interface StickerGridProps {
  items: StickerItem[];
  /** The text that is shown if there are no stickers. */
  empty?: string;
  onPress: (item: StickerItem) => void;
  /**
   * Receives the same item as a tap. What either does is left to the parent.
   */
  onLongPress: (item: StickerItem) => void;
  /** Called to make a sticker from a photo. */
  onCreate?: () => void;
}

export function StickerGrid({ items, empty, onPress, onLongPress, onCreate }: StickerGridProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const isStill = useReducedMotion();
  return (
    <ScrollArea contentContainerStyle={styles.grid} {...gridKeys()}>
      {onCreate && (
        <View style={styles.place}>
          <Pressy
            onPress={onCreate}
            aria-label={t('stickers.fromPhoto')}
            hoverStyle={styles.hovered}
            style={[styles.cell, styles.create]}
            {...cellKeys}
          >
            <Icon name="plus" size={22} color={c.accentText} />
            <Text numberOfLines={2} style={styles.createLabel}>
              {t('stickers.fromPhoto')}
            </Text>
          </Pressy>
        </View>
      )}
      {items.map((item, place) => {
        // An item without a source gets no cell. The key comes from the item and not from its
        // place, so the other cells keep their identity when one is removed.
        const source = stickerSource(item);
        return (
          source && (
            <Pop key={itemKey(item)} delay={Math.min(place, 16) * 18} style={styles.place}>
              <Pressy
                onPress={() => onPress(item)}
                onLongPress={() => onLongPress(item)}
                aria-label={`${t('stickers.sticker')} ${item.emoji ?? ''}`}
                scaleTo={0.9}
                hoverStyle={styles.hovered}
                style={styles.cell}
                {...cellKeys}
              >
                <Picture source={source} fit="contain" still={isStill} />
              </Pressy>
            </Pop>
          )
        );
      })}
      {items.length === 0 && empty && <Text style={styles.empty}>{empty}</Text>}
    </ScrollArea>
  );
}

/**
 * The padding is on the place and not on the cell, so that four times 25% fill a row exactly and
 * the gaps lie inside. The negative outline offset draws the focus ring within the cell.
 */
const useStyles = makeStyles((c, type) => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap' },
  place: { width: '25%', aspectRatio: 1, padding: 4 },
  cell: { flex: 1, borderRadius: 16, outlineOffset: -2 },
  hovered: { backgroundColor: c.tint2 },
  create: {
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    borderWidth: 1.5,
    borderStyle: 'dashed',
    borderColor: c.line3,
  },
  createLabel: { ...type.small, textAlign: 'center' },
  empty: { ...type.bodyMuted, width: '100%', padding: 24, textAlign: 'center' },
}));
