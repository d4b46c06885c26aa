import type { SpacesBackend } from '../backend/spacesBackend';
import type { Store } from './storeShape';

const RETRY_MS = 10_000;

const waitingByBackend = new WeakMap<SpacesBackend, Set<string>>();

/**
 * Retries a failed load after ten seconds, unless the account has changed. While a retry is
 * waiting, further ones with the same name are ignored.
 */
export function tryAgain(store: Store, name: string, load: () => unknown): void {
  const { backend } = store.getState();
  if (!backend) return;
  const waiting = waitingByBackend.get(backend) ?? new Set();
  if (waiting.has(name)) return;
  waitingByBackend.set(backend, waiting.add(name));
  setTimeout(() => {
    waiting.delete(name);
    if (store.getState().backend === backend) load();
  }, RETRY_MS);
}
