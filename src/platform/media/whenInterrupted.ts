import { useCover } from '../system/cover';
import { whenCallTakes } from './callHold';

/**
 * Calls `giveWay` for each incoming or placed call, and whenever the app lock covers the app. Used
 * by everything that plays or records, because Android would otherwise resume it when the app is
 * back in the foreground. Returns a function that unsubscribes.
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
