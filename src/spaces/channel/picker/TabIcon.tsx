/*
 * Draws the icon of a picker tab as two stroked paths in one colour. The list of tabs is the
 * source of the tab type, and the shape table is keyed by that type, so a new tab does not compile
 * until it has its shapes.
 */
import Svg, { G, Path } from 'react-native-svg';

export const PICKER_TABS = ['gifs', 'stickers', 'emoji'] as const;
export type PickerTab = (typeof PICKER_TABS)[number];

/**
 * Path data in the 24 by 24 units of the viewBox; size scales it. The two parts are separate
 * because only the outline can be filled.
 */
const SHAPES: Record<PickerTab, { outline: string; inside: string }> = {
  gifs: {
    outline:
      'M6 5h12a3.5 3.5 0 0 1 3.5 3.5v7A3.5 3.5 0 0 1 18 19H6a3.5 3.5 0 0 1-3.5-3.5v-7A3.5 3.5 0 0 1 6 5z',
    inside: 'M9.3 10A2.1 2.5 0 1 0 9.7 14v-1.7H8.5M12.4 9.5v5M15.2 14.5v-5h3M15.2 12.2h2.4',
  },
  stickers: {
    outline:
      'M8 3.5h6.5l6 6V16a4.5 4.5 0 0 1-4.5 4.5H8A4.5 4.5 0 0 1 3.5 16V8A4.5 4.5 0 0 1 8 3.5z',
    inside: 'M14.5 3.5V7a2.5 2.5 0 0 0 2.5 2.5h3.5M8.5 11.5v.3M14 12v.3M8.3 15.3a4 4 0 0 0 6 .3',
  },
  emoji: {
    outline: 'M12 3.4a8.6 8.6 0 1 0 0 17.2a8.6 8.6 0 0 0 0-17.2z',
    inside: 'M9 9.7v.5M15 9.7v.5M8.5 14.2a4.2 4.2 0 0 0 7 0',
  },
};

interface TabIconProps {
  tab: PickerTab;
  size: number;
  color: string;
  /**
   * Tints the outline with the same colour at 16% opacity, so the inner strokes stay visible.
   */
  filled?: boolean;
}

export function TabIcon({ tab, size, color, filled }: TabIconProps) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24">
      <G stroke={color} strokeWidth={1.7} strokeLinecap="round" strokeLinejoin="round">
        <Path d={SHAPES[tab].outline} fill={filled ? color : 'none'} fillOpacity={0.16} />
        <Path d={SHAPES[tab].inside} fill="none" />
      </G>
    </Svg>
  );
}
