import { useWindowDimensions } from 'react-native';

/** From this window width on, two panes are shown side by side. */
export const WIDE_BREAKPOINT = 900;

export function useLayout() {
  const { width, height } = useWindowDimensions();
  return { width, height, isWide: width >= WIDE_BREAKPOINT, isXL: width >= 1240 };
}

/**
 * Whether there is a pointer that can hover, such as a mouse in a browser. Always false in the
 * phone app.
 */
export const canHover = (): boolean => globalThis.matchMedia?.('(hover: hover)').matches ?? false;
