import { ctx } from 'expo-router/_ctx';
import type * as phone from './loadScreens';

/**
 * A browser fetches the code of a screen when it is first shown, and React then holds the screen
 * back for a third of a second. One that was fetched before is there at once.
 */
export const loadScreens: typeof phone.loadScreens = async (routes) => {
  await Promise.all(routes.map((route) => ctx(`./${route}.tsx`)));
};
