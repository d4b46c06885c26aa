import { router } from 'expo-router';
import { useSpacesStore } from '../../backend/store/spacesStore';
import { useSpacesHome } from '../spacesHomeStore';

/** Shows the space in the spaces tab, with no way back to the screen that led there. */
export async function enterSpace(spaceId: string): Promise<void> {
  useSpacesHome.getState().leaveHome();
  await useSpacesStore.getState().openSpace(spaceId);
  router.dismissTo('/(tabs)/spaces');
}
