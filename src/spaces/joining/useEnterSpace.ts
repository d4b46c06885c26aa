import { router, useNavigation } from 'expo-router';
import { useSpacesHome } from '../home/spacesHomeStore';
import { useSpacesStore } from '../state/spacesStore';

/** Shows a space in the spaces tab, with no way back to the screen that led there. */
export function useEnterSpace(): (spaceId: string) => Promise<void> {
  const navigation = useNavigation();
  return async (spaceId) => {
    // Who has left while it was made or joined is not taken away from where they are now.
    if (!navigation.isFocused()) return;
    useSpacesHome.getState().leaveHome();
    await useSpacesStore.getState().openSpace(spaceId);
    if (navigation.isFocused()) router.dismissTo('/(tabs)/spaces');
  };
}
