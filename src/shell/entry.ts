import 'expo-router/entry';
// Imported here and not by a screen, because a push can start the app without any screen.
import './notifications/callPushes';
