/*
 * Runs the crypto manager on a simulated `Device`, whose stored secrets the tests delete and
 * inspect directly. One test interrupts key creation at one step after another, and the others
 * follow an identity until it is cleared and a message that waits for its session engine.
 */
import { expect, test } from 'vitest';
import { Device } from '../../../test/device';

test('key pairs always match, even if the app is killed while it creates them', async () => {
  const phone = new Device();
  // Looked up at each call, so that the current `app` is used after `phone.start()`.
  const manager = () => phone.app.cryptoManager;
  const sodium = await phone.app.getSodium();
  const makeKeys = async () => {
    // The identity has to come first, because `getSessionKeys` throws without one.
    await manager().getOrCreateIdentity('asha');
    return manager().getSessionKeys('asha');
  };
  // Leaves public keys in the storage, so that each interrupted run has old halves that could end
  // up beside new secret ones.
  await makeKeys();
  // Ends with the first run that gets through without dying.
  for (let step = 0, died = true; died; step++) {
    // If one half is missing, a new pair is created.
    phone.secrets.delete('halu.asha.identity_sk');
    phone.secrets.delete('halu.asha.signing_sk');
    died = await phone.diesAt(step, makeKeys);
    phone.start();
    const { identity, signing } = await makeKeys();
    const secretKey = sodium.from_base64(identity.priv);
    expect(sodium.to_base64(sodium.crypto_scalarmult_base(secretKey))).toBe(identity.pub);
    // A libsodium signing key has 64 bytes, and the last 32 are its public key.
    expect(sodium.from_base64(signing.priv).subarray(32)).toEqual(sodium.from_base64(signing.pub));
  }
});

test('a new identity key resets the device id, and clearing it removes all secrets', async () => {
  const phone = new Device();
  const { cryptoManager } = phone.app;
  const first = await cryptoManager.getOrCreateIdentity('asha');
  await cryptoManager.setDeviceId('asha', 'device');
  expect(await cryptoManager.getOrCreateIdentity('asha')).toEqual({ ...first, created: false });

  phone.secrets.delete('halu.asha.identity_sk');
  expect((await cryptoManager.getOrCreateIdentity('asha')).publicKey).not.toBe(first.publicKey);
  expect(await cryptoManager.getDeviceId('asha')).toBeNull();

  // These two calls create the signing keys and the store key, so that there is more to clear than
  // the identity.
  await cryptoManager.getSessionKeys('asha');
  await cryptoManager.getSessionStoreKey('asha');
  await cryptoManager.clearIdentity('asha');
  expect([...phone.secrets.keys()]).toEqual([]);
});

test('encryption waits for a starting session engine, and fails if there is none', async () => {
  const { cryptoManager } = new Device().app;
  const context = { conversationId: 'chat', messageId: 'message', senderDeviceId: 'device' };
  const encrypt = () => cryptoManager.encryptMessage('asha', 'hello', context, []);
  await expect(encrypt()).rejects.toThrow('Secure sessions are not ready yet');

  const start = Promise.withResolvers<never>();
  cryptoManager.attachSessions('asha', start.promise);
  // Called while the start is still pending, so it waits for the outcome. `sessionsFor` turns the
  // rejection into null, which is why the error is not "no database".
  const waiting = encrypt();
  start.reject(new Error('no database'));
  await expect(waiting).rejects.toThrow('Secure sessions are not ready yet');
  expect(await cryptoManager.sessionsFor('asha')).toBeNull();
});
