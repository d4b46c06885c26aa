import type { ViewProps } from 'react-native';

/** Around a button that sends: in a browser, its press would take the focus from the field. */
export const KEEP_FOCUS = {
  onMouseDown: (event: Event) => event.preventDefault(),
} as ViewProps;
