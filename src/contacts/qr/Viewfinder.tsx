/*
 * Draws an overlay of four rounded corner brackets with a thin line that sweeps up and down
 * between them. It lets touches through to whatever lies below. The component uses styles and an
 * animation that are declared further down, which works because its body runs only on rendering,
 * after the whole module has been evaluated.
 */
import { View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { cubicBezier } from '@/ui/motion/curves';
import { animation, MotionView } from '@/ui/motion/Motion';

const EDGE = 4;
const RADIUS = 22;
/**
 * Each entry pins a square to two edges and gives it only those two borders, so that one shared
 * style becomes four different brackets. The entry's name serves as the React key.
 */
const CORNERS = Object.entries({
  topLeft: {
    top: 0,
    left: 0,
    borderTopWidth: EDGE,
    borderLeftWidth: EDGE,
    borderTopLeftRadius: RADIUS,
  },
  topRight: {
    top: 0,
    right: 0,
    borderTopWidth: EDGE,
    borderRightWidth: EDGE,
    borderTopRightRadius: RADIUS,
  },
  bottomLeft: {
    bottom: 0,
    left: 0,
    borderBottomWidth: EDGE,
    borderLeftWidth: EDGE,
    borderBottomLeftRadius: RADIUS,
  },
  bottomRight: {
    bottom: 0,
    right: 0,
    borderBottomWidth: EDGE,
    borderRightWidth: EDGE,
    borderBottomRightRadius: RADIUS,
  },
});

/** Shows where to hold the code. */
export function Viewfinder() {
  const styles = useStyles();
  return (
    <View style={styles.frame}>
      {CORNERS.map(([name, place]) => (
        <View key={name} style={[styles.corner, place]} />
      ))}
      <MotionView style={[styles.line, sweep]} />
    </View>
  );
}

/**
 * The run alternates, so the line turns round at 8% and 92% instead of jumping back to the top.
 */
const sweep = animation(
  { from: { top: '8%' }, to: { top: '92%' } },
  { duration: 2200, curve: cubicBezier(0.6, 0, 0.4, 1), forever: true, alternate: true },
);

/**
 * An inset of 16% leaves 100 − 2 × 16 = 68% of the parent for the frame in each direction.
 */
const useStyles = makeStyles((c) => ({
  frame: { position: 'absolute', inset: '16%', pointerEvents: 'none' },
  corner: { position: 'absolute', width: 44, height: 44, borderColor: c.accent },
  line: {
    position: 'absolute',
    top: '50%',
    left: 10,
    right: 10,
    height: 2,
    opacity: 0.85,
    backgroundColor: c.accentHover,
  },
}));
