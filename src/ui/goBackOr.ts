import { type Href, router } from 'expo-router';

/**
 * Returns to the previous screen. Opens `otherwise` if there is none, because the app started here.
 */
export function goBackOr(otherwise: Href): void {
  if (router.canGoBack()) router.back();
  else router.replace(otherwise);
}
