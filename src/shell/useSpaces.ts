import { useEffect } from 'react';
import { useAuthStore } from '@/core/auth/authStore';

/** Spaces come and go with every account, the demo too. */
export function useSpaces(): void {
  const userId = useAuthStore(({ user }) => user?.id);
  const deviceId = useAuthStore((state) => state.deviceId);
  useEffect(() => {
    if (!userId || !deviceId) return;
    let isOver = false;
    // The first screen does not wait for their code.
    const starting = import('@/spaces/backend/startSpaces').then(({ startSpaces }) => {
      const { user } = useAuthStore.getState();
      return isOver || !user ? undefined : startSpaces(user);
    });
    return () => {
      isOver = true;
      void starting.then((end) => end?.());
    };
  }, [userId, deviceId]);
}
