import { Redirect } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { SplashScreen } from './SplashScreen';

/** Redirects to the chats, or to the sign-in screen if nobody is signed in. */
export function Index() {
  const isLoading = useAuthStore((state) => state.isLoading);
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  return (
    <>
      {/* Stays until the chats replace it. Otherwise, the window would be empty for a moment. */}
      {(isLoading || isAuthenticated) && <SplashScreen />}
      {!isLoading && <Redirect href={isAuthenticated ? '/(tabs)/chats' : '/(auth)/login'} />}
    </>
  );
}
