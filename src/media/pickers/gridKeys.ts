import type { ViewProps } from 'react-native';

/** For the view around a grid of buttons, and for each button in it. */
export const gridKeys = (): ViewProps => ({});
export const cellKeys: ViewProps = {};
