import { useSegments } from 'expo-router';
import { lazy, Suspense } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { accountCode } from '../accountCode';

const Arrivals = lazy(async () => ({ default: (await accountCode.arrivals()).Arrivals }));

/**
 * Screens that are about to open the chats. The chats replace the top screen, so nothing else may
 * open before.
 */
const WAY_IN = ['', 'splash', '(auth)', 'auth-callback'];

export function ArrivalsHost() {
  const hasAccount = useAuthStore(({ user, deviceId }) => user !== null && deviceId !== null);
  const [screen = ''] = useSegments();
  if (!hasAccount || WAY_IN.includes(screen)) return null;
  return (
    <Suspense>
      <Arrivals />
    </Suspense>
  );
}
