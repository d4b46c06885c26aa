import 'expo-router/entry';
// Not from a screen: a push starts the app without any.
import './notifications/callPushes';
