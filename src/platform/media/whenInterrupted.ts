import { useCover } from '../system/cover';
import { whenCallTakes } from './callHold';

/**
 * For what sounds, records or films: each time a call comes, or the lock hides the app. Android lets
 * it all go on by itself once the app is back in front. Gives the function that ends this.
 */
export function whenInterrupted(giveWay: () => unknown): () => void {
  const endings = [
    whenCallTakes('speaker', giveWay),
    useCover.subscribe(({ cover }, before) => {
      if (cover === 'lock' && before.cover !== 'lock') giveWay();
    }),
  ];
  return () => {
    for (const end of endings) end();
  };
}
