import { loadOnce } from '@/platform/loadOnce';
import type { Sodium } from './sodium';

export const getSodium = loadOnce(async (): Promise<Sodium> => {
  const { default: sodium } = await import('libsodium-wrappers-sumo');
  await sodium.ready;
  return Object.assign(sodium, {
    // libsodium would ask for four bytes at a time, which takes forty times as long.
    randombytes_buf: (length: number) => crypto.getRandomValues(new Uint8Array(length)),
    async crypto_pwhash_async(...args: Parameters<Sodium['crypto_pwhash']>) {
      // Lets the screen show that it waits, before the page stands still.
      await new Promise((resolve) => setTimeout(resolve));
      return sodium.crypto_pwhash(...args);
    },
  });
});
