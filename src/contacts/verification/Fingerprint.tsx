/*
 * Draws the cells derived from a safety number as rounded squares in two colours, with a caption
 * below. The same number gives the same picture, and the size only scales it.
 */
import { Text, View } from 'react-native';
import Svg, { Rect } from 'react-native-svg';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { zoomIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { cellsOf, PICTURE_SIDE } from './numberPicture';

/** Shows a safety number as a picture, which people can compare at a glance. */
export function Fingerprint({ number, size }: { number: string; size: number }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // The view box is measured in cells, so a cell's coordinates can be used directly. Each square
  // is 0.84 wide with 0.08 free on both sides, which fills exactly one unit and leaves a gap of
  // 0.16 between neighbours. The drawing is hidden from screen readers, but the caption is not.
  return (
    <View style={styles.column}>
      <MotionView style={[styles.panel, zoomIn]}>
        <Svg aria-hidden width={size} height={size} viewBox={`0 0 ${PICTURE_SIDE} ${PICTURE_SIDE}`}>
          {cellsOf(number).map(({ x, y, isToned }) => (
            <Rect
              key={`${x} ${y}`}
              x={x + 0.08}
              y={y + 0.08}
              width={0.84}
              height={0.84}
              rx={0.22}
              fill={isToned ? c.success : c.accent}
            />
          ))}
        </Svg>
      </MotionView>
      <Text style={styles.caption}>{t('verify.fingerprintHint')}</Text>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  column: { alignItems: 'center', gap: 12 },
  panel: {
    padding: 18,
    borderRadius: 24,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  caption: { ...type.caption, textAlign: 'center' },
}));
