import { type Href, router, useFocusEffect } from 'expo-router';
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { keepLink } from './keptLink';
import { SplashScreen } from './SplashScreen';

/** Screens that work without an account. */
const OPEN_SCREENS = ['index', 'splash', '(auth)', 'auth-callback'];
/** Links that also work without an account, unless somebody signed out while they were open. */
const OPEN_LINKS = ['join/[token]', 'u/[username]'];

/**
 * Shared links that open after the sign-in. An invitation to a group is not one of them, because
 * its screen asks the person to open the link again.
 */
const KEPT_LINKS = ['u/[username]', 's/[code]', 'channels/[id]', 'space/[spaceId]/[channelId]'];

interface AccountGuardProps {
  route: { name: string; params?: object };
  children: ReactNode;
}

/**
 * Shows other screens only while signed in. Shows the splash screen while the account is loading,
 * and goes to the sign-in screen if there is none.
 */
export function AccountGuard({ route: { name, params }, children }: AccountGuardProps) {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const isLoading = useAuthStore((state) => state.isLoading);
  // Links that were open when somebody signed out must not open for the next person.
  const [hadAccount, setHadAccount] = useState(false);
  if (isAuthenticated && !hadAccount) setHadAccount(true);
  const isKept = KEPT_LINKS.includes(name) && !isLoading && !hadAccount;
  useEffect(() => {
    // If the link can't be stored, the person has to open it again.
    if (isKept) keepLink({ pathname: `/${name}`, params } as Href).catch(() => {});
  }, [isKept, name, params]);

  const isOpen = OPEN_SCREENS.includes(name) || (OPEN_LINKS.includes(name) && !hadAccount);
  if (isAuthenticated || isOpen) return children;
  return isLoading ? <SplashScreen /> : <ToSignIn />;
}

/** Also closes the screens below, so that the next person can't go back to them. */
function ToSignIn() {
  useFocusEffect(
    useCallback(() => {
      if (router.canDismiss()) router.dismissAll();
      router.replace('/(auth)/login');
    }, []),
  );
  return null;
}
