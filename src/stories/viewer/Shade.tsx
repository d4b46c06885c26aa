/*
 * Lays a black gradient over the top or bottom edge of a story, darkest at the edge and fully
 * clear at its inner end. It lets touches through to what lies below.
 */
import { StyleSheet, View } from 'react-native';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';

/** Darkens an edge of the story, so that the white texts on it are readable. */
export function Shade({ edge }: { edge: 'top' | 'bottom' }) {
  // Differs by edge, so that two shades on one web page don't refer to the same gradient.
  const id = `story-shade-${edge}`;
  // The stops run from dark to clear. For the bottom edge the direction is reversed, from 1 to 0,
  // so that the dark end lies at the bottom.
  const [y1, y2] = edge === 'top' ? [0, 1] : [1, 0];
  return (
    <View style={[styles.shade, { [edge]: 0 }]}>
      <Svg aria-hidden width="100%" height="100%">
        <Defs>
          <LinearGradient id={id} x1={0} x2={0} y1={y1} y2={y2}>
            <Stop offset={0} stopColor="black" stopOpacity={0.62} />
            <Stop offset={0.5} stopColor="black" stopOpacity={0.36} />
            <Stop offset={1} stopColor="black" stopOpacity={0} />
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#${id})`} />
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  shade: { position: 'absolute', left: 0, right: 0, height: 150, pointerEvents: 'none' },
});
