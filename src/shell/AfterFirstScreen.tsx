import { type ReactNode, useEffect } from 'react';
import { create } from 'zustand';
import { useAuthStore } from '@/core/auth/authStore';

const useHasStood = create(() => false);

/** Called by the frame of the sign-in screens. Reports that the first screen has been drawn. */
export function useIsFirstScreen(): void {
  useEffect(() => void requestAnimationFrame(() => useHasStood.setState(true)), []);
}

/**
 * Shows its children only after the first screen, because the code that they load would delay it.
 */
export function AfterFirstScreen({ children }: { children: ReactNode }) {
  const hasStood = useHasStood();
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  return hasStood || isAuthenticated ? children : null;
}
