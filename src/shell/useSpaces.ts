/*
 * Loads the code for spaces on demand and keeps it running for as long as the same user and device
 * are signed in.
 */
import { useEffect } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { accountCode } from './accountCode';

/** Starts and stops spaces with the account. The demo account has spaces too. */
export function useSpaces(): void {
  const userId = useAuthStore(({ user }) => user?.id);
  const deviceId = useAuthStore((state) => state.deviceId);
  useEffect(() => {
    if (!userId || !deviceId) return;
    let isOver = false;
    const starting = accountCode.spaces().then(({ startSpaces }) => {
      // Read at the time of starting, because the effect depends on the id alone: a changed
      // profile doesn't restart spaces.
      const { user } = useAuthStore.getState();
      return isOver || !user ? undefined : startSpaces(user);
    });
    return () => {
      isOver = true;
      void starting.then((end) => end?.());
    };
  }, [userId, deviceId]);
}
