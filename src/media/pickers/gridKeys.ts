import type { ViewProps } from 'react-native';

/** Props for the view around a grid or a row of buttons. */
export const gridKeys = (): ViewProps => ({});
/** Props for each button in a grid, and for the view that scrolls the buttons. */
export const cellKeys: ViewProps = {};

/** Props for the view around several grids and fields. */
export const panelKeys = (): ViewProps => ({});
