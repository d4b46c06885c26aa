import { Redirect, Stack } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { useTheme } from '@/theme/ThemeProvider';

/** The screens that sign somebody in. Whoever is signed in, by whichever of them, goes on to the chats. */
export function AuthLayout() {
  const { c } = useTheme();
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  if (isAuthenticated) return <Redirect href="/(tabs)/chats" />;
  return (
    <Stack
      screenOptions={{
        headerShown: false,
        contentStyle: { backgroundColor: c.bg },
        animation: 'slide_from_right',
      }}
    />
  );
}
