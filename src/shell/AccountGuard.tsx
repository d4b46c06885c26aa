import { router, useFocusEffect } from 'expo-router';
import { type ReactNode, useCallback } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { SplashScreen } from './SplashScreen';

/** Screens that show something without an account. */
const OPEN_SCREENS = ['index', 'splash', '(auth)', 'auth-callback', 'join/[token]', 'u/[username]'];

/** Every other screen waits for the account, and gives way to the sign-in when there is none. */
export function AccountGuard({ screen, children }: { screen: string; children: ReactNode }) {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const isLoading = useAuthStore((state) => state.isLoading);
  if (isAuthenticated || OPEN_SCREENS.includes(screen)) return children;
  return isLoading ? <SplashScreen /> : <ToSignIn />;
}

/** Leaves no screen of the account below, to which the next person could go back. */
function ToSignIn() {
  useFocusEffect(
    useCallback(() => {
      if (router.canDismiss()) router.dismissAll();
      router.replace('/(auth)/login');
    }, []),
  );
  return null;
}
