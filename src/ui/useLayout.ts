import { useWindowDimensions } from 'react-native';

/** From this width on, two panes stand side by side. */
export const WIDE_BREAKPOINT = 900;

export function useLayout() {
  const { width, height } = useWindowDimensions();
  return { width, height, isWide: width >= WIDE_BREAKPOINT, isXL: width >= 1240 };
}

/** Whether there is a pointer that can hover: a mouse in a browser, nothing on a phone. */
export const canHover = (): boolean => globalThis.matchMedia?.('(hover: hover)').matches ?? false;
