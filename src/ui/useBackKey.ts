import { useFocusEffect } from 'expo-router';
import { BackHandler } from 'react-native';

/**
 * Makes the back key call `onBack` instead of leaving the screen, while the component is mounted
 * and its screen is in front.
 */
export function useBackKey(onBack: () => void): void {
  useFocusEffect(() => {
    const { remove } = BackHandler.addEventListener('hardwareBackPress', () => {
      onBack();
      return true;
    });
    return remove;
  });
}

/**
 * Returns the `onRequestClose` of a window over the screen. Android calls only that of the window
 * in front.
 */
export function useWindowBackKey(_isOpen: boolean, onBack: () => void): (() => void) | undefined {
  return onBack;
}
