import { Redirect } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { SplashScreen } from './SplashScreen';

/** Redirects to the chats, or to the sign-in screen if nobody is signed in. */
export function Index() {
  const isLoading = useAuthStore((state) => state.isLoading);
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  if (isLoading) return <SplashScreen />;
  return <Redirect href={isAuthenticated ? '/(tabs)/chats' : '/(auth)/login'} />;
}
