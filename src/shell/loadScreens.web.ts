import { ctx } from 'expo-router/_ctx';
import type * as phone from './loadScreens';

const loaded = new Set<string>();

/** Loads the code of screens. The name of a folder loads its layout. */
export const loadScreens: typeof phone.loadScreens = async (routes) => {
  await Promise.all(
    routes.map(async (route) => {
      const file = fileOf(route);
      if (file) await ctx(file);
      loaded.add(route);
    }),
  );
};

export const isScreenLoaded: typeof phone.isScreenLoaded = (route) =>
  loaded.has(route) || !fileOf(route);

/**
 * Finds the file of a screen. The router's own screens have none, such as the one for unknown
 * addresses.
 */
const fileOf = (route: string) =>
  [`./${route}.tsx`, `./${route}/_layout.tsx`].find((file) => ctx.keys().includes(file));
