import { useFocusEffect } from 'expo-router';
import { BackHandler } from 'react-native';

/** While the component is shown on the screen in front, the back key does this instead of leaving the screen. */
export function useBackKey(onBack: () => void): void {
  useFocusEffect(() => {
    const { remove } = BackHandler.addEventListener('hardwareBackPress', () => {
      onBack();
      return true;
    });
    return remove;
  });
}

/** What a window over the screen listens with: Android asks the one in front by itself. */
export function useWindowBackKey(_isOpen: boolean, onBack: () => void): (() => void) | undefined {
  return onBack;
}
