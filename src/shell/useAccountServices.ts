/*
 * Ties running services to one pair of user and device, loading their code on demand and ending
 * them through the function that starting them gave back.
 */
import { router } from 'expo-router';
import { useEffect } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { accountCode } from './accountCode';

/** Starts and stops the services with the account. The demo account needs none. */
export function useAccountServices(): void {
  const userId = useAuthStore(({ user }) => user?.id);
  const deviceId = useAuthStore((state) => state.deviceId);
  const isDemo = useAuthStore((state) => state.isDemo);
  useEffect(() => {
    if (!userId || !deviceId || isDemo) return;
    let isOver = false;
    const starting = accountCode
      .services()
      .then(({ startAccountServices }) =>
        isOver
          ? undefined
          : startAccountServices(userId, deviceId, (screen) => router.navigate(screen)),
      );
    return () => {
      // If this runs before the code has loaded, the flag prevents the start. Otherwise, the
      // services end as soon as starting has finished.
      isOver = true;
      void starting.then((end) => end?.());
    };
  }, [userId, deviceId, isDemo]);
}
