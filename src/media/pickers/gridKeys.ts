import type { ViewProps } from 'react-native';

/** For the view around a grid or a row of buttons. */
export const gridKeys = (): ViewProps => ({});
/** For each button in it, and for what scrolls them. */
export const cellKeys: ViewProps = {};

/** For what lies around grids and fields. */
export const panelKeys = (): ViewProps => ({});
