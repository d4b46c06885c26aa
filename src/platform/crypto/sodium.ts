import type { Sodium as Functions } from 'halu-sodium';
import { loadOnce } from '@/platform/loadOnce';

export interface Sodium extends Functions {
  /** For passphrases. Takes about a second, during which the phone's screen stays responsive. */
  crypto_pwhash_async(...args: Parameters<Functions['crypto_pwhash']>): Promise<Uint8Array>;
}

export const getSodium = loadOnce(async (): Promise<Sodium> => {
  const { sodium } = await import('halu-sodium');
  if (__DEV__) {
    const { checkSodium } = await import('halu-sodium/src/checkSodium');
    const wrong = checkSodium(sodium);
    if (wrong.length > 0) throw new Error(`libsodium gives wrong answers: ${wrong.join(', ')}`);
  }
  return sodium;
});
