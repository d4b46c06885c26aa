import { type Href, router } from 'expo-router';

/** Back to where the person came from; after a start at this very screen to `otherwise`. */
export function goBackOr(otherwise: Href): void {
  if (router.canGoBack()) router.back();
  else router.replace(otherwise);
}
