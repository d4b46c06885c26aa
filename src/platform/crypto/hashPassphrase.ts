import type { Sodium } from './sodium';

/** Hashes in a worker, for browsers. Ending the worker frees its 256 MB. */
export const hashPassphrase: Sodium['crypto_pwhash_async'] = (...args) => {
  const worker = new Worker(new URL('./passphraseWorker', window.location.href));
  return new Promise<Uint8Array>((resolve, reject) => {
    worker.onerror = (event) => reject(new Error(event.message ?? 'Failed to fetch'));
    worker.onmessage = ({ data }) =>
      typeof data === 'string' ? reject(new Error(data)) : resolve(data);
    worker.postMessage(args);
  }).finally(() => worker.terminate());
};
