import { resolveLanguage } from '@/i18n/languages';
import { useAppearance } from '@/theme/appearanceStore';

/** Returns the chosen language. Also works before the first screen has loaded the settings. */
export async function chosenLanguage() {
  if (!useAppearance.persist.hasHydrated()) await useAppearance.persist.rehydrate();
  return resolveLanguage(useAppearance.getState().language);
}
