import type { ReactNode } from 'react';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { create } from 'zustand';

/** What the pill of an update takes at the top, while it is there. */
export const usePillRoom = create(() => 0);

/** Screens keep clear of the pill as of the status bar: it would lie on their headers' buttons for days. */
export function RoomForPill({ children }: { children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const top = insets.top + usePillRoom();
  return <SafeAreaInsetsContext value={{ ...insets, top }}>{children}</SafeAreaInsetsContext>;
}
