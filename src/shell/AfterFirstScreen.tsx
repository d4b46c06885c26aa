import { type ReactNode, useEffect } from 'react';
import { create } from 'zustand';
import { useAuthStore } from '@/core/auth/authStore';

const useHasStood = create(() => false);

/** For the frame of the screens that sign in: tells when it has been drawn. */
export function useIsFirstScreen(): void {
  useEffect(() => void requestAnimationFrame(() => useHasStood.setState(true)), []);
}

/** For whatever fetches code: it must not take the line from the first screen. */
export function AfterFirstScreen({ children }: { children: ReactNode }) {
  const hasStood = useHasStood();
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  return hasStood || isAuthenticated ? children : null;
}
