import { use } from 'react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

/**
 * Returns the side padding for a window of its own, such as a sheet. In landscape mode, the
 * system's buttons and the camera are at the left or right. Screens avoid them already, because the
 * frame around all screens has this padding.
 */
export function useSideInsets(): { paddingLeft: number; paddingRight: number } {
  const insets = use(SafeAreaInsetsContext);
  return { paddingLeft: insets?.left ?? 0, paddingRight: insets?.right ?? 0 };
}
