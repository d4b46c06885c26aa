import { resolveLanguage } from '@/i18n/languages';
import { useAppearance } from '@/theme/appearanceStore';

/** For whoever needs it before the first screen is drawn. */
export async function chosenLanguage() {
  if (!useAppearance.persist.hasHydrated()) await useAppearance.persist.rehydrate();
  return resolveLanguage(useAppearance.getState().language);
}
