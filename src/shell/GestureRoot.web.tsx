/** The browser needs no root for gestures, and a start without their package is lighter. */
export { View as GestureRoot } from 'react-native';
