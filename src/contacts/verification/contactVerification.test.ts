/*
 * Runs whole apps for two people against a backend and checks when a safety number is verified,
 * changed or different on both sides. Most tests start from two people who have verified each
 * other's code, then alter what the backend answers to one phone. This shows which false answers
 * become visible in the number and which never reach the encryption. The last test covers only the
 * picture of a number.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { generateSigningKeyPair, signIdentityKey } from '@/core/crypto/identityKeys';
import { type Person, person } from '../../../test/person';
import { expectWarnings } from '../../../test/warnings';
import { cellsOf } from './numberPicture';

/**
 * Only Asha scans, so the verification is recorded on her side. The chat is created afterwards,
 * and its id is the third item.
 */
async function twoWhoHaveVerified() {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  expect(await scans(asha, bela, await codeOf(bela))).toBe('verified');
  return [asha, bela, await asha.startsChat(bela)] as const;
}

/**
 * Takes the code from the person's own phone, as it would appear on their screen.
 */
const codeOf = async ({ phone, id }: Person) =>
  String(await phone.app.verification.fingerprintForUser(id));
const scans = (who: Person, other: Person, code: string) =>
  who.phone.app.verification.verifyContactFromQr(who.id, other.id, code);
const compares = (who: Person, other: Person) =>
  who.phone.app.verification.compareSafetyNumber(who.id, other.id);
/**
 * Gives the ids of the devices that messages in the chat would be encrypted for, the person's own
 * included.
 */
const readersOf = async ({ phone }: Person, chat: string) =>
  (await phone.app.keyDirectory.getConversationRecipients(chat)).map(({ deviceId }) => deviceId);

/** Makes the backend add a row to the response of one procedure. */
function backendAdds(to: Person, procedure: string, row: object) {
  // Replaces the whole network hook, so a second call for the same person ends the effect of the
  // first. The body of a response can be read only once, so other answers are passed on unread.
  to.phone.network = async (send) => {
    const answer = await send();
    return answer.url.endsWith(procedure) ? Response.json([...(await answer.json()), row]) : answer;
  };
}

/**
 * A made-up row with a random key of the right length, as a backend could invent it for any user.
 */
const deviceOf = (user_id: string) => ({
  device_id: randomUUID(),
  user_id,
  identity_public_key: randomBytes(32).toString('base64url'),
});

test('a scanned code verifies the number that both people see, until a device is added', async () => {
  const [asha, bela] = await twoWhoHaveVerified();
  const oldCode = await codeOf(bela);
  // The number is taken from Bela's phone and expected on Asha's, which proves that both see the
  // same one.
  const { number } = (await compares(bela, asha)) ?? {};
  expect(await compares(asha, bela)).toEqual({ number, state: 'verified' });

  const tablet = await bela.addsDevice();
  // The new device brings another key into the number, so the earlier confirmation no longer
  // covers it.
  expect((await compares(asha, bela))?.state).toBe('changed');
  expect(await asha.phone.app.verification.isVerified(asha.id, bela.id)).toBe(false);
  await tablet.app.useAuthStore.getState().logout();
  await bela.phone.app.authRepository.revokeDevice(
    String(await tablet.app.cryptoManager.getDeviceId(bela.id)),
  );
  // Without the tablet, the number is the old one again, and the confirmation given for it counts
  // once more without a new scan.
  expect(await compares(asha, bela)).toEqual({ number, state: 'verified' });

  // Reversing the digits keeps the format valid but makes the code wrong. The failed scan also
  // withdraws the earlier verification, as the next line shows.
  expect(await scans(asha, bela, [...oldCode].reverse().join(''))).toBe('mismatch');
  expect((await compares(asha, bela))?.state).toBe('unverified');
});

test.each(['bela', 'asha'] as const)(
  'a device of %s that the backend lists only for the chat changes the safety number',
  async (whose) => {
    // Runs once with an extra device for the contact and once with one for Asha herself, because
    // the devices of both sides count.
    const [asha, bela, chat] = await twoWhoHaveVerified();
    const ghost = deviceOf({ asha, bela }[whose].id);
    backendAdds(asha, 'get_conversation_devices', ghost);
    // The recipients are fetched before the comparison, so Asha's app has already met the ghost
    // when the number is computed.
    expect(await readersOf(asha, chat)).toContain(ghost.device_id);
    expect((await compares(asha, bela))?.state).toBe('changed');

    // The backend can remove the device from the number only by reporting it as revoked. Then
    // messages are no longer encrypted for it.
    backendAdds(asha, 'get_device_keys', { ...ghost, revoked_at: new Date().toISOString() });
    expect((await compares(asha, bela))?.state).toBe('verified');
    // The report of the revocation is gone and the ghost is listed for the chat again. It still
    // gets no messages, so the app must have remembered the revocation. The two readers are the
    // real devices.
    backendAdds(asha, 'get_conversation_devices', ghost);
    expect(await readersOf(asha, chat)).toHaveLength(2);
  },
);

test('if the backend replaces the keys of both people, they see different numbers and the code does not match', async () => {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  // Maps each real device to one false row. Both phones are served from the same map, so the
  // difference between their numbers has to come from what each phone holds itself.
  const falseKeys = new Map(
    [asha, bela].map(({ phone, id }) => [phone.app.requireSession().deviceId, deviceOf(id)]),
  );
  for (const { phone } of [asha, bela])
    phone.network = async (send) => {
      const answer = await send();
      // The real signatures cover the real identity keys and would not fit the false ones, so the
      // answer is an empty list.
      if (answer.url.endsWith('get_device_signing_keys')) return Response.json([]);
      if (!answer.url.endsWith('get_user_device_keys')) return answer;
      const devices: { device_id: string }[] = await answer.json();
      return Response.json(devices.map(({ device_id }) => falseKeys.get(device_id)));
    };
  const [seenByAsha, seenByBela] = await Promise.all([compares(asha, bela), compares(bela, asha)]);
  expect(seenByAsha?.number).not.toBe(seenByBela?.number);
  // Bela's phone makes the code from her true key, while Asha's phone knows only the false one.
  expect(await scans(asha, bela, await codeOf(bela))).toBe('mismatch');
});

test("an intruder's signing key that was pinned earlier counts in the safety number next to the real one", async () => {
  // Announces the warning that the change from the intruder's key to the real one causes.
  expectWarnings(/signing key changed/);
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  const { getSodium, requireSession, supabase, cryptoManager } = bela.phone.app;
  const sodium = await getSodium();
  // The intruder's key signs Bela's true identity key and is published for her true device, so
  // only the signing key is false.
  const signing = generateSigningKeyPair(sodium);
  const identityKey = String(await cryptoManager.getIdentityPublicKey(bela.id));
  await supabase
    .rpc('publish_device_signing_key', {
      p_device_id: requireSession().deviceId,
      p_signing_key: signing.pub,
      p_identity_signature: signIdentityKey(sodium, identityKey, signing.priv),
    })
    .throwOnError();
  // This comparison is made for its side effect: Asha's app meets the intruder's key and pins it
  // while it is still published.
  await compares(asha, bela);
  // At its start, Bela's app publishes her own key again.
  await bela.restarts();
  // Publishing may finish only after the restart has returned, so the test waits until the
  // intruder's key has left the directory. Comparing earlier could give a difference for the wrong
  // reason.
  await expect
    .poll(() => bela.phone.app.keyDirectory.getUserKeys(bela.id))
    .not.toContain(signing.pub);

  // Bela's number has only her real key, while Asha's also counts the pinned one.
  const [seenByAsha, seenByBela] = [await compares(asha, bela), await compares(bela, asha)];
  expect(seenByAsha?.number).not.toBe(seenByBela?.number);
});

test('"Linked devices" also shows a device that only the safety number includes', async () => {
  const asha = await person('asha');
  const { authRepository, findUnlistedKeys } = asha.phone.app;
  await asha.addsDevice();
  const unlistedKeys = async () => findUnlistedKeys(await authRepository.listDevices());
  // A device that was added normally is in both lists, so nothing is reported for it.
  expect(await unlistedKeys()).toEqual([]);
  const ghost = deviceOf(asha.id);
  // The row is added only to the keys that are fetched for a user, not to the list of linked
  // devices.
  backendAdds(asha, 'get_user_device_keys', ghost);
  expect(await unlistedKeys()).toEqual([ghost.identity_public_key]);
});

test('in a direct chat nothing is encrypted for a third person', async () => {
  const [asha, , chat] = await twoWhoHaveVerified();
  await asha.chats.load();
  // The owner of this device is a random id that belongs to neither of the two.
  backendAdds(asha, 'get_conversation_devices', deviceOf(randomUUID()));
  expect(await readersOf(asha, chat)).toHaveLength(2);
});

test('each even digit fills a cell of the picture and its mirror image, and a later digit sets the colour', () => {
  // Counted without spaces, only the digits at places 0 and 31 are even. With four cells per half
  // row, 31 = 7 × 4 + 3 gives x 3 and y 7, and the mirror image lies at 7 − 3 = 4.
  const number = `81191 11111 11111 11111 11111 11111 10${'1'.repeat(28)}`;
  expect(cellsOf(number)).toEqual([
    { x: 0, y: 0, isToned: false },
    { x: 7, y: 0, isToned: false },
    { x: 3, y: 7, isToned: true },
    { x: 4, y: 7, isToned: true },
  ]);
});
