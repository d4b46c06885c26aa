import { type ReactNode, useEffect } from 'react';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { create } from 'zustand';

/** Reserved heights, by the name of the element that needs the room. */
const useTakenRoom = create<Record<string, number>>(() => ({}));

/** Reserves room at the top of all screens for the calling component, while it is mounted. */
export function useRoomAtTop(who: string, height: number): void {
  useEffect(() => {
    useTakenRoom.setState({ [who]: height });
    return () => useTakenRoom.setState({ [who]: 0 });
  }, [who, height]);
}

/**
 * Adds the reserved room to the safe area, so that screens avoid it like the status bar. Otherwise
 * the buttons of their headers would be covered for a long time.
 */
export function RoomAtTop({ children }: { children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const taken = useTakenRoom((rooms) => Object.values(rooms).reduce((sum, one) => sum + one, 0));
  return (
    <SafeAreaInsetsContext value={{ ...insets, top: insets.top + taken }}>
      {children}
    </SafeAreaInsetsContext>
  );
}
