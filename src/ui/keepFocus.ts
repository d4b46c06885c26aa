import type { ViewProps } from 'react-native';

/**
 * Props for a view around a send button. Otherwise a click on the button would take the focus from
 * the text field in a browser.
 */
export const KEEP_FOCUS = {
  onMouseDown: (event: Event) => event.preventDefault(),
} as ViewProps;
