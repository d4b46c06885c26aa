import { Redirect } from 'expo-router';
import type { ReactNode } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { SplashScreen } from './SplashScreen';

/** Screens that show something without an account. */
const OPEN_SCREENS = ['index', 'splash', '(auth)', 'auth-callback'];

/** Every other screen waits for the account, and gives way to the sign-in when there is none. */
export function AccountGuard({ screen, children }: { screen: string; children: ReactNode }) {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const isLoading = useAuthStore((state) => state.isLoading);
  if (isAuthenticated || OPEN_SCREENS.includes(screen)) return children;
  return isLoading ? <SplashScreen /> : <Redirect href="/(auth)/login" />;
}
