import type { ViewProps } from 'react-native';

/** For the view around a grid or a row of buttons, and for each button in it. */
export const gridKeys = (): ViewProps => ({});
export const cellKeys: ViewProps = {};

/** For what lies around grids and fields. */
export const panelKeys = (): ViewProps => ({});
