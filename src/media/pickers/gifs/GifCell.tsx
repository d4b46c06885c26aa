/*
 * Shows the preview of one GIF or sticker as a button that fades in after a delay. While the GIF
 * is being sent, a spinner covers the preview; the parent decides this through isSending and also
 * handles the tap. With reduced motion, the preview stands still.
 */
import { View } from 'react-native';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { useReducedMotion } from '@/ui/motion/engine';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView, startingAfter } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { Spinner } from '@/ui/Spinner';
import { cellKeys } from '../gridKeys';
import type { GifItem, GifKind } from './gifPage';

interface GifCellProps {
  item: GifItem;
  kind: GifKind;
  /** Milliseconds before the cell appears. */
  delay: number;
  isSending: boolean;
  onPress: () => void;
}

export function GifCell({ item, kind, delay, isSending, onPress }: GifCellProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const isStill = useReducedMotion();
  const isSticker = kind === 'stickers';
  // Limits very wide and very tall GIFs, so that one of them can't take up nearly the whole row:
  // 600 × 200 gives 3 and becomes 2, 200 × 600 gives 0.33 and becomes 0.5. Stickers are square and
  // are fitted inside without cropping. parseGifPage replaces a missing size with 1, so this
  // doesn't divide by zero.
  const aspectRatio = isSticker ? 1 : Math.min(Math.max(item.width / item.height, 0.5), 2);
  return (
    // The width follows the aspect ratio, so that all cells of a row have the same height.
    <MotionView style={[{ flex: aspectRatio }, fadeIn, startingAfter(delay)]}>
      <Pressy
        onPress={onPress}
        aria-label={item.title || 'GIF'}
        aria-busy={isSending}
        scaleTo={0.95}
        style={[styles.cell, !isSticker && styles.filled, { aspectRatio }]}
        {...cellKeys}
      >
        <Picture source={item.previewUri} fit={isSticker ? 'contain' : 'cover'} still={isStill} />
        {isSending && (
          <View style={styles.sending}>
            <Spinner color={c.onStage} />
          </View>
        )}
      </Pressy>
    </MotionView>
  );
}

const useStyles = makeStyles((c) => ({
  cell: { borderRadius: 12, overflow: 'hidden', outlineOffset: -2 },
  filled: { backgroundColor: c.field },
  sending: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: c.overlay,
  },
}));
