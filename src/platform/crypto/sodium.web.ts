import { loadOnce } from '@/platform/loadOnce';
import { untilFetched } from '@/platform/untilFetched';
import { hashPassphrase } from './hashPassphrase';
import type { Sodium } from './sodium';

export const getSodium = loadOnce(async (): Promise<Sodium> => {
  // The session can't be read without libsodium, and a signed-in person would see the sign-in
  // screen.
  const { default: sodium } = await untilFetched(() => import('libsodium-wrappers-sumo'));
  await sodium.ready;
  return Object.assign(sodium, {
    // libsodium would fetch four random bytes at a time, which takes forty times as long.
    randombytes_buf: (length: number) => crypto.getRandomValues(new Uint8Array(length)),
    crypto_pwhash_async: hashPassphrase,
  });
});
