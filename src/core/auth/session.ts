import { useAuthStore } from './authStore';

/** The signed-in account at one moment. Later changes of the account don't change this object. */
export interface SessionSnapshot {
  userId: string;
  deviceId: string;
  displayName: string;
  isDemo: boolean;
}

export function currentSession(): SessionSnapshot | null {
  const { user, deviceId, isDemo } = useAuthStore.getState();
  if (!user || !deviceId) return null;
  const displayName = user.displayName || user.username || 'You';
  return { userId: user.id, deviceId, displayName, isDemo };
}

/** Like `currentSession`, but also null in the demo, which has no backend. */
export function realSession(): SessionSnapshot | null {
  const session = currentSession();
  return session?.isDemo ? null : session;
}

/**
 * Work for an account has to end when the account signs out, so check this again after every pause.
 */
export const isSignedIn = (userId: string): boolean => currentSession()?.userId === userId;

export function requireSession(): SessionSnapshot {
  const session = currentSession();
  if (!session) throw new Error('Not signed in');
  return session;
}
