import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { DragArea } from '@/ui/DragArea';

interface WaveformProps {
  /** Heights from 0 to 100. */
  bars: number[];
  /** The part that was played, from 0 to 1. */
  progress: number;
  isOwn: boolean;
  /**
   * Called with the position to continue at, from 0 to 1. Without it, the position can't be
   * changed.
   */
  onSeek?: (fraction: number) => void;
}

/** How far an arrow key moves, as a part of the whole note. */
const STEP = 0.1;

/** Shows a voice note as bars. Dragging on them changes the position. */
export function Waveform({ bars, progress, isOwn, onSeek }: WaveformProps) {
  const t = useT();
  const { c } = useTheme();
  const [width, setWidth] = useState(1);
  const [dragged, setDragged] = useState<number | null>(null);

  const shown = dragged ?? progress;
  const [played, rest] = isOwn ? [c.onMine, c.mineMeta] : [c.accent, c.line3];
  const row = (
    <View style={styles.row}>
      {bars.map((value, i) => (
        <View
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          key={i}
          style={[
            styles.bar,
            {
              height: 3 + Math.round((value / 100) * 23),
              backgroundColor: (i + 0.5) / bars.length <= shown ? played : rest,
            },
          ]}
        />
      ))}
    </View>
  );
  if (!onSeek) return row;

  const fractionAt = (x: number) => within01(x / width);
  const step = (isForward: boolean) => onSeek(within01(progress + (isForward ? STEP : -STEP)));
  return (
    <DragArea
      onLayout={({ nativeEvent }) => setWidth(Math.max(1, nativeEvent.layout.width))}
      onDragStart={({ x }) => setDragged(fractionAt(x))}
      onDrag={({ x }) => setDragged(fractionAt(x))}
      onDragEnd={({ x }) => {
        setDragged(null);
        onSeek(fractionAt(x));
      }}
      onDragCancel={() => setDragged(null)}
      role="slider"
      tabIndex={0}
      aria-label={t('voice.position')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(shown * 100)}
      onKeyDown={({ nativeEvent: { key } }) => {
        if (key === 'ArrowRight' || key === 'ArrowLeft') step(key === 'ArrowRight');
      }}
      accessibilityActions={[{ name: 'increment' }, { name: 'decrement' }]}
      onAccessibilityAction={({ nativeEvent }) => step(nativeEvent.actionName === 'increment')}
    >
      {row}
    </DragArea>
  );
}

const within01 = (share: number) => Math.min(1, Math.max(0, share)) || 0;

const styles = StyleSheet.create({
  // Touches must reach the view around the row, not one of its bars.
  row: {
    height: 30,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    pointerEvents: 'none',
  },
  bar: { width: 2.5, borderRadius: 1.25 },
});
