/** Gestures are only recognised inside this view. */
export { GestureHandlerRootView as GestureRoot } from 'react-native-gesture-handler';
