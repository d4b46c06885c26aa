import { type ReactNode, useEffect } from 'react';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { create } from 'zustand';

/** By what takes it. */
const useTakenRoom = create<Record<string, number>>(() => ({}));

/** For what lies above all screens, for as long as it is there. */
export function useRoomAtTop(who: string, height: number): void {
  useEffect(() => {
    useTakenRoom.setState({ [who]: height });
    return () => useTakenRoom.setState({ [who]: 0 });
  }, [who, height]);
}

/** Screens keep clear of it as of the status bar: it would lie on their headers' buttons for long. */
export function RoomAtTop({ children }: { children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const taken = useTakenRoom((rooms) => Object.values(rooms).reduce((sum, one) => sum + one, 0));
  return (
    <SafeAreaInsetsContext value={{ ...insets, top: insets.top + taken }}>
      {children}
    </SafeAreaInsetsContext>
  );
}
