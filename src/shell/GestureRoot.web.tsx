/** Browsers need no root view for gestures. Without its package, the app starts faster. */
export { View as GestureRoot } from 'react-native';
