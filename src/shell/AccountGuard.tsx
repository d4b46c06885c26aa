import { type Href, router, useFocusEffect } from 'expo-router';
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { keepLink } from './keptLink';
import { SplashScreen } from './SplashScreen';

/** Screens that show something without an account. */
const OPEN_SCREENS = ['index', 'splash', '(auth)', 'auth-callback'];
/** These too, for somebody who has come without one. */
const OPEN_LINKS = ['join/[token]', 'u/[username]'];

/** Links that people pass on, and that open after the sign-in. That to a group asks to be opened again. */
const KEPT_LINKS = ['u/[username]', 's/[code]', 'channels/[id]', 'space/[spaceId]/[channelId]'];

interface AccountGuardProps {
  route: { name: string; params?: object };
  children: ReactNode;
}

/** Every other screen waits for the account, and gives way to the sign-in when there is none. */
export function AccountGuard({ route: { name, params }, children }: AccountGuardProps) {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const isLoading = useAuthStore((state) => state.isLoading);
  // What was open at a sign-out is nothing to the next person.
  const [hadAccount, setHadAccount] = useState(false);
  if (isAuthenticated && !hadAccount) setHadAccount(true);
  const isKept = KEPT_LINKS.includes(name) && !isLoading && !hadAccount;
  useEffect(() => {
    // Where it cannot be stored, it is opened a second time.
    if (isKept) keepLink({ pathname: `/${name}`, params } as Href).catch(() => {});
  }, [isKept, name, params]);

  const isOpen = OPEN_SCREENS.includes(name) || (OPEN_LINKS.includes(name) && !hadAccount);
  if (isAuthenticated || isOpen) return children;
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
