import { Redirect, Stack } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { useIncomingStore } from '@/devices/incomingStore';
import { useTheme } from '@/theme/ThemeProvider';
import { FetchedScreen } from '../FetchedScreen';

/** The sign-in screens. They redirect to the chats as soon as the person is signed in. */
export function AuthLayout() {
  const { c } = useTheme();
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  // A linked device is signed in before its history has arrived, so wait for that.
  const isHistoryComing = useIncomingStore(({ waiting }) => waiting > 0);
  if (isAuthenticated && !isHistoryComing) return <Redirect href="/(tabs)/chats" />;
  return (
    <Stack
      screenLayout={({ route, children }) => (
        <FetchedScreen route={`(auth)/${route.name}`}>{children}</FetchedScreen>
      )}
      screenOptions={{
        headerShown: false,
        contentStyle: { backgroundColor: c.bg },
        animation: 'slide_from_right',
      }}
    />
  );
}
