import { useEffect } from 'react';
import { BackHandler } from 'react-native';

/** While the component is shown, the back key does this instead of leaving the screen. */
export function useBackKey(onBack: () => void): void {
  useEffect(() => {
    const { remove } = BackHandler.addEventListener('hardwareBackPress', () => {
      onBack();
      return true;
    });
    return remove;
  }, [onBack]);
}
