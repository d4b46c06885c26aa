/*
 * Computes the hash on the calling thread, without a worker.
 */
import type * as browser from './hashPassphrase';

export const hashPassphrase: typeof browser.hashPassphrase = async (...args) =>
  (await import('libsodium-wrappers-sumo')).default.crypto_pwhash(...args);
