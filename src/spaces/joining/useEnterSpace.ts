import { router, useNavigation } from 'expo-router';
import { useSpacesHome } from '../home/spacesHomeStore';
import { useSpacesStore } from '../state/spacesStore';

/** Opens a space in the spaces tab, and removes the calling screen from the back history. */
export function useEnterSpace(): (spaceId: string) => Promise<void> {
  const navigation = useNavigation();
  return async (spaceId) => {
    // Don't navigate if the person left the screen while the space was being created or joined.
    if (!navigation.isFocused()) return;
    useSpacesHome.getState().leaveHome();
    await useSpacesStore.getState().openSpace(spaceId);
    if (navigation.isFocused()) router.dismissTo('/(tabs)/spaces');
  };
}
