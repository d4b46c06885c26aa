import { Redirect, Stack } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { useIncomingStore } from '@/devices/incomingStore';
import { useTheme } from '@/theme/ThemeProvider';
import { FetchedScreen } from '../FetchedScreen';

/** The screens that sign somebody in. Whoever is signed in, by whichever of them, goes on to the chats. */
export function AuthLayout() {
  const { c } = useTheme();
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  // A device that was linked is signed in before its history has come.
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
