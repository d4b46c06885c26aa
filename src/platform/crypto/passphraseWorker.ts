import '../inWorker';
import sodium from 'libsodium-wrappers-sumo';
import type { Sodium } from './sodium';

/** Answers with the hash, or with the words of a failure. */
self.onmessage = async ({ data }: MessageEvent<Parameters<Sodium['crypto_pwhash']>>) => {
  try {
    await sodium.ready;
    self.postMessage(sodium.crypto_pwhash(...data));
  } catch (error) {
    self.postMessage(String(error));
  }
};
