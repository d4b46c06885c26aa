import { use } from 'react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

/**
 * Held sideways, the system's buttons and the camera lie left or right. The frame around all screens
 * keeps clear of them, and so must whatever has a window of its own.
 */
export function useSideInsets(): { paddingLeft: number; paddingRight: number } {
  const insets = use(SafeAreaInsetsContext);
  return { paddingLeft: insets?.left ?? 0, paddingRight: insets?.right ?? 0 };
}
