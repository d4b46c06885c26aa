import '../inWorker';
import sodium from 'libsodium-wrappers-sumo';
import type { Sodium } from './sodium';

/** Posts the hash, or the error as a string. */
self.onmessage = async ({ data }: MessageEvent<Parameters<Sodium['crypto_pwhash']>>) => {
  try {
    await sodium.ready;
    self.postMessage(sodium.crypto_pwhash(...data));
  } catch (error) {
    self.postMessage(String(error));
  }
};
