import { Redirect } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { SplashScreen } from './SplashScreen';

/** Leads to the first screen that fits. */
export function Index() {
  const isLoading = useAuthStore((state) => state.isLoading);
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  if (isLoading) return <SplashScreen />;
  return <Redirect href={isAuthenticated ? '/(tabs)/chats' : '/(auth)/login'} />;
}
