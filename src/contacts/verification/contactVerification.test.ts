import { randomBytes, randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { generateSigningKeyPair, signIdentityKey } from '@/core/crypto/identityKeys';
import { type Person, person } from '../../../test/person';
import { expectWarnings } from '../../../test/warnings';
import { cellsOf } from './numberPicture';

async function twoWhoHaveVerified() {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  expect(await scans(asha, bela, await codeOf(bela))).toBe('verified');
  return [asha, bela, await asha.startsChat(bela)] as const;
}

const codeOf = async ({ phone, id }: Person) =>
  String(await phone.app.verification.fingerprintForUser(id));
const scans = (who: Person, other: Person, code: string) =>
  who.phone.app.verification.verifyContactFromQr(who.id, other.id, code);
const compares = (who: Person, other: Person) =>
  who.phone.app.verification.compareSafetyNumber(who.id, other.id);
const readersOf = async ({ phone }: Person, chat: string) =>
  (await phone.app.keyDirectory.getConversationRecipients(chat)).map(({ deviceId }) => deviceId);

/** The backend adds a row to what one procedure answers. */
function backendAdds(to: Person, procedure: string, row: object) {
  to.phone.network = async (send) => {
    const answer = await send();
    return answer.url.endsWith(procedure) ? Response.json([...(await answer.json()), row]) : answer;
  };
}

const deviceOf = (user_id: string) => ({
  device_id: randomUUID(),
  user_id,
  identity_public_key: randomBytes(32).toString('base64url'),
});

test('a scanned code verifies the number that both see, until a device comes', async () => {
  const [asha, bela] = await twoWhoHaveVerified();
  const oldCode = await codeOf(bela);
  const { number } = (await compares(bela, asha)) ?? {};
  expect(await compares(asha, bela)).toEqual({ number, state: 'verified' });

  const tablet = await bela.addsDevice();
  expect((await compares(asha, bela))?.state).toBe('changed');
  expect(await asha.phone.app.verification.isVerified(asha.id, bela.id)).toBe(false);
  await tablet.app.useAuthStore.getState().logout();
  await bela.phone.app.authRepository.revokeDevice(
    String(await tablet.app.cryptoManager.getDeviceId(bela.id)),
  );
  expect(await compares(asha, bela)).toEqual({ number, state: 'verified' });

  expect(await scans(asha, bela, [...oldCode].reverse().join(''))).toBe('mismatch');
  expect((await compares(asha, bela))?.state).toBe('unverified');
});

test.each(['bela', 'asha'] as const)(
  'a device of %s that the backend names only for the chat changes the number',
  async (whose) => {
    const [asha, bela, chat] = await twoWhoHaveVerified();
    const ghost = deviceOf({ asha, bela }[whose].id);
    backendAdds(asha, 'get_conversation_devices', ghost);
    expect(await readersOf(asha, chat)).toContain(ghost.device_id);
    expect((await compares(asha, bela))?.state).toBe('changed');

    // To get it out of the number, the backend has to call it revoked. Then it reads no more.
    backendAdds(asha, 'get_device_keys', { ...ghost, revoked_at: new Date().toISOString() });
    expect((await compares(asha, bela))?.state).toBe('verified');
    backendAdds(asha, 'get_conversation_devices', ghost);
    expect(await readersOf(asha, chat)).toHaveLength(2);
  },
);

test('false keys for both people never give them the same number or a matching code', async () => {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  const falseKeys = new Map(
    [asha, bela].map(({ phone, id }) => [phone.app.requireSession().deviceId, deviceOf(id)]),
  );
  for (const { phone } of [asha, bela])
    phone.network = async (send) => {
      const answer = await send();
      if (answer.url.endsWith('get_device_signing_keys')) return Response.json([]);
      if (!answer.url.endsWith('get_user_device_keys')) return answer;
      const devices: { device_id: string }[] = await answer.json();
      return Response.json(devices.map(({ device_id }) => falseKeys.get(device_id)));
    };
  const [seenByAsha, seenByBela] = await Promise.all([compares(asha, bela), compares(bela, asha)]);
  expect(seenByAsha?.number).not.toBe(seenByBela?.number);
  expect(await scans(asha, bela, await codeOf(bela))).toBe('mismatch');
});

test('a signing key that was pinned from an intruder counts in the number beside the real one', async () => {
  expectWarnings(/signing key changed/);
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  const { getSodium, requireSession, supabase, cryptoManager } = bela.phone.app;
  const sodium = await getSodium();
  const signing = generateSigningKeyPair(sodium);
  const identityKey = String(await cryptoManager.getIdentityPublicKey(bela.id));
  await supabase
    .rpc('publish_device_signing_key', {
      p_device_id: requireSession().deviceId,
      p_signing_key: signing.pub,
      p_identity_signature: signIdentityKey(sodium, identityKey, signing.priv),
    })
    .throwOnError();
  await compares(asha, bela);
  // Publishes her own key again.
  await bela.restarts();
  await expect
    .poll(() => bela.phone.app.keyDirectory.getUserKeys(bela.id))
    .not.toContain(signing.pub);

  const [seenByAsha, seenByBela] = [await compares(asha, bela), await compares(bela, asha)];
  expect(seenByAsha?.number).not.toBe(seenByBela?.number);
});

test('"Linked devices" also names a device that only the safety number shows', async () => {
  const asha = await person('asha');
  const { authRepository, findUnlistedKeys } = asha.phone.app;
  await asha.addsDevice();
  const unlistedKeys = async () => findUnlistedKeys(await authRepository.listDevices());
  expect(await unlistedKeys()).toEqual([]);
  const ghost = deviceOf(asha.id);
  backendAdds(asha, 'get_user_device_keys', ghost);
  expect(await unlistedKeys()).toEqual([ghost.identity_public_key]);
});

test('in a direct chat nothing is encrypted for a third person', async () => {
  const [asha, , chat] = await twoWhoHaveVerified();
  await asha.chats.load();
  backendAdds(asha, 'get_conversation_devices', deviceOf(randomUUID()));
  expect(await readersOf(asha, chat)).toHaveLength(2);
});

test('the picture has a cell and its mirror for each even digit, toned by a later digit', () => {
  const number = `81191 11111 11111 11111 11111 11111 10${'1'.repeat(28)}`;
  expect(cellsOf(number)).toEqual([
    { x: 0, y: 0, isToned: false },
    { x: 7, y: 0, isToned: false },
    { x: 3, y: 7, isToned: true },
    { x: 4, y: 7, isToned: true },
  ]);
});
