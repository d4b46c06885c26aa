/*
 * Tests how devices, their keys and push tokens are tied to the sign-in of a person, and when such
 * a sign-in ends. `senders` gives people who already have a device, while `signedIn` and
 * `signedInAgain` are used where a test needs a sign-in without one. Some tests step in as the
 * database owner to age rows or hold locks, which a signed-in person can't do. The last test
 * changes rights on the shared backend, so the order of the tests matters there.
 */
import pg from 'pg';
import { expect, test } from 'vitest';
import { type Caller, ownBackend } from '../../test/backend.ts';
import { key, publish, runJob, type Sender, senders, untilWaiting } from './sender.fixture.ts';

const backend = await ownBackend();

/**
 * Doesn't send a user id, so the database has to fill in the owner from the sign-in. `letter`
 * varies the identity key.
 */
async function addDevice(owner: Caller, letter = 'a'): Promise<string> {
  const { data } = await owner
    .from('devices')
    .insert({ identity_public_key: key(letter), device_label: 'Phone' })
    .select('id')
    .single()
    .throwOnError();
  return data.id;
}

test('a device belongs to the person who registers it, and others can read only its keys', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  const device = await addDevice(asha);

  expect((await asha.from('devices').select('user_id')).data).toEqual([{ user_id: asha.id }]);
  expect((await bela.from('devices').select()).data).toEqual([]);
  // The result isn't checked here. The `revoked_at: null` expected below shows that bela's update
  // changed nothing.
  await bela.from('devices').update({ revoked_at: new Date().toISOString() }).eq('id', device);
  const { data } = await bela.rpc('get_device_keys', { p_device_ids: [device] });
  expect(data).toEqual([
    { device_id: device, user_id: asha.id, identity_public_key: key('a'), revoked_at: null },
  ]);
  // 42501 is the PostgreSQL code for insufficient privilege.
  expect((await bela.rpc('get_prekey_status', { p_device_id: device })).error?.code).toBe('42501');
  expect((await backend.signedOut.rpc('get_device_keys', { p_device_ids: [] })).error).toBeTruthy();
});

test('each one-time prekey is returned only once, and one person gets at most ten of a device', async () => {
  const [asha, ...others] = await senders(backend, 'asha', 'bela', 'chandra');
  await publish(asha.client, asha.deviceId, 15);
  const claim = async (who: Sender) =>
    (await who.call('claim_prekey_bundle', { p_device_ids: [asha.deviceId] }))[0]
      .one_time_prekey_id;
  // Two people make 12 claims each, 24 for 15 prekeys, all at the same time. With at most 10 per
  // person they could take 20, so the stock runs out, and claims that get none return null and are
  // filtered out. The equal sizes of list and set show that no prekey was given twice.
  const claims = await Promise.all(
    others.map(async (who) => {
      const ids = await Promise.all(Array.from({ length: 12 }, () => claim(who)));
      return ids.filter((id) => id !== null);
    }),
  );
  expect(claims.flat()).toHaveLength(15);
  expect(new Set(claims.flat()).size).toBe(15);
  expect(Math.max(...claims.map(({ length }) => length))).toBeLessThanOrEqual(10);
  const status = await asha.call('get_prekey_status', { p_device_id: asha.deviceId });
  expect(status).toMatchObject([{ one_time_count: 0, signed_prekey_id: 7 }]);
});

test('a new signing key deletes the unclaimed prekeys, and claimed prekeys stay claimed', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  const device = await addDevice(asha);
  await publish(asha, device, 3);
  await bela.rpc('claim_prekey_bundle', { p_device_ids: [device] }).throwOnError();
  expect(await publish(asha, device, 2)).toBe(1);
});

test('a device that was logged out has no access, and its sign-in cannot register another device', async () => {
  const asha = await backend.signedIn('asha');
  const device = await addDevice(asha);
  await publish(asha, device, 1);
  await asha
    .from('devices')
    .update({ revoked_at: new Date().toISOString() })
    .eq('id', device)
    .throwOnError();

  expect((await asha.from('devices').select()).error?.message).toBe('Not signed in');
  const second = await asha.from('devices').insert({ identity_public_key: key('b') });
  expect(second.error).toBeTruthy();
  const bela = await backend.signedIn('bela');
  const { data } = await bela.rpc('claim_prekey_bundle', { p_device_ids: [device] });
  expect(data).toEqual([]);
});

/**
 * A sign-in that has ended gets an error and no data from `my_id`, so the comparison gives false
 * instead of throwing.
 */
const isIn = async (caller: Caller) => (await caller.rpc('my_id')).data === caller.id;

test('a sign-in that registers no device ends after a day', async () => {
  const [asha] = await senders(backend, 'asha');
  const [hidden, loggedOut, newOne] = await Promise.all(
    [1, 2, 3].map(() => backend.signedInAgain(asha)),
  );
  // Moves the start of these sign-ins back by 25 hours, just beyond the day after which the job
  // may end them.
  const dayPasses = (...callers: (Caller | undefined)[]) =>
    backend.database.asOwner((query) =>
      query(
        `update auth.sessions set created_at = created_at - interval '25 hours' where id = any ($1)`,
        [callers.map((caller) => caller?.sessionId)],
      ),
    );
  await dayPasses(asha.client, hidden, loggedOut);
  // The row of a logged-out device keeps the id of its sign-in forever.
  await backend.database.asOwner((query) =>
    query(
      `insert into public.devices (user_id, identity_public_key, session_id, revoked_at)
       values ($1, $2, $3, now())`,
      [asha.id, key('r'), loggedOut?.sessionId],
    ),
  );
  await runJob(backend, 'sign-ins without a device');
  const all = [asha.client, hidden, loggedOut, newOne] as Caller[];
  // Asha's first sign-in is old but has a device, and `newOne` has none but is young, so both
  // stay. `loggedOut` ends although a device row still names it, because that device is revoked.
  expect(await Promise.all(all.map(isIn))).toEqual([true, false, false, true]);
});

test('a sign-in without a device cannot approve devices, or change the keys and push tokens of other devices', async () => {
  const [asha] = await senders(backend, 'asha');
  const intruder = await backend.signedInAgain(asha);
  await publish(asha.client, asha.deviceId, 3);
  const p_device_id = asha.deviceId;
  const link = { p_public_key: key('r'), p_device_id, p_sender_public_key: key('s') };
  // Creates a fresh request for each call, so the intruder's failed attempt can't influence asha's
  // approval at the end.
  const approve = async (caller: Caller) => {
    const [row] = await backend.database.asOwner((query) =>
      query<{ id: string }>('select id from public.create_device_link($1, $2, null, null)', [
        'a'.repeat(64),
        key('r'),
      ]),
    );
    return caller.rpc('approve_device_link', { p_id: row?.id, ...link });
  };
  const phone = { device_id: asha.deviceId, token: 'of her phone', platform: 'android' };
  await asha.client.from('push_tokens').insert(phone).throwOnError();
  const keys = { p_device_id, p_signing_key: key('x'), p_identity_signature: key('x', 86) };
  const prekeys = { p_device_id, p_signed_prekey: null, p_one_time_prekeys: [] };
  for (const attempt of [
    approve(intruder),
    intruder.from('push_tokens').upsert({ ...phone, token: 'of theirs' }),
    intruder.rpc('publish_device_signing_key', keys),
    intruder.rpc('upload_prekeys', prekeys),
  ])
    expect((await attempt).error).not.toBeNull();
  // A delete that matches no visible row gives no error, so the test reads the token back as asha
  // to see that it survived.
  await intruder.from('push_tokens').delete().eq('device_id', asha.deviceId);
  const { data } = await asha.client.from('push_tokens').select('token').throwOnError();
  expect(data).toEqual([{ token: 'of her phone' }]);
  expect((await approve(asha.client)).error).toBeNull();
});

test('an intruder who takes over a device logs it out, and is logged out when its owner signs in again', async () => {
  const [asha] = await senders(backend, 'asha');
  const phone = asha.client;
  const tablet = await backend.signedInAgain(asha);
  await addDevice(tablet);
  const intruder = await backend.signedInAgain(asha);
  // Writing `last_seen_at` is what binds a device to the caller's sign-in; 'now' is a time that
  // PostgreSQL itself resolves. The filter is left to the caller, as the tests need both one row
  // and several.
  const tie = (caller: Caller) => caller.from('devices').update({ last_seen_at: 'now' });

  // Asha has two devices by now, so this filter matches both. The refusal keeps one request from
  // taking over all her devices, and the phone stays signed in.
  expect((await tie(intruder).eq('user_id', asha.id)).error?.message).toMatch('only one row');
  expect(await isIn(phone)).toBe(true);
  // Starts listening before the takeover, or the event could be missed. It arrives on its own
  // time, hence the poll below.
  const told = await asha.hears(`user:${asha.id}`);
  await tie(intruder).eq('id', asha.deviceId).throwOnError();
  expect(await Promise.all([phone, tablet, intruder].map(isIn))).toEqual([false, true, true]);
  await expect.poll(() => told).toEqual([['device.revoked', expect.anything()]]);

  const again = await backend.signedInAgain(asha);
  // A request that the intruder has already sent has to wait here, and then comes too late.
  const late = await backend.database.asOwner(async (query) => {
    // Makes the owner's transaction act as asha's new sign-in, so that the update below ties the
    // device to it. The `true` limits the setting to this transaction.
    await query(`select set_config('request.jwt.claims', $1, true)`, [
      { sub: asha.id, session_id: again.sessionId },
    ]);
    // Keeps the row locked until the transaction ends, so the intruder's request has to queue
    // behind it.
    await query('update public.devices set last_seen_at = now() where id = $1', [asha.deviceId]);
    // The client sends nothing until `then` is called, so this call is what starts the request. It
    // is returned inside an object, because awaiting it here would block the transaction that it
    // waits for.
    const request = tie(intruder)
      .eq('id', asha.deviceId)
      .then(({ error }) => error?.message);
    await untilWaiting(backend, 1);
    return { request };
  });
  // The request began while the intruder was still signed in, but by the time it gets the row that
  // sign-in has ended. The check must therefore hold after the wait, not only at the start.
  expect(await late.request).toBe('Not signed in');
  expect(await Promise.all([again, tablet, intruder].map(isIn))).toEqual([true, true, false]);
});

test('an eleventh device logs out the one that has been away for longest', async () => {
  const [asha] = await senders(backend, 'asha');
  // The clock of this device is wrong, so the server has to ignore this time.
  const lastSeen = { last_seen_at: '2020-01-01T00:00:00Z' };
  await asha.client.from('devices').update(lastSeen).eq('id', asha.deviceId).throwOnError();
  // Adds devices last seen 1 to 11 days ago, which makes 12 with asha's own.
  const added = await backend.database.asOwner((query) =>
    query<{ id: string }>(
      `insert into public.devices (user_id, identity_public_key, last_seen_at)
       select $1, lpad(days::text, 43, 'k'), now() - interval '1 day' * days
       from generate_series(1, 11) days returning id`,
      [asha.id],
    ),
  );
  const { data } = await asha.client.from('devices').select('id').is('revoked_at', null);
  // Ten may stay: asha's own and those away for 1 to 9 days, which are the first nine rows
  // returned. Had the server believed the time from 2020, her own device would have been the first
  // to go.
  const active = [asha.deviceId, ...added.slice(0, 9).map(({ id }) => id)];
  expect(data?.map(({ id }) => id).sort()).toEqual(active.sort());
});

test('a push token belongs only to the last person who used the phone', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  const register = async (owner: Caller, device_id: string) =>
    owner.from('push_tokens').upsert({ device_id, token: 'phone', platform: 'android' });
  const device = await addDevice(asha);
  expect((await register(bela, device)).error?.code).toBe('42501');
  expect((await register(asha, device)).error).toBeNull();
  // Bela registers the same token for her own device, and this takes it away from asha, whose list
  // is empty afterwards.
  expect((await register(bela, await addDevice(bela))).error).toBeNull();
  expect((await asha.from('push_tokens').select()).data).toEqual([]);
});

test('a device can be logged out even if the database may not delete visits to Google', async () => {
  const asha = await backend.signedIn('asha');
  const device = await addDevice(asha);
  // Uses a connection of its own to take the right away. Nothing gives it back, so a test added
  // after this one would run without it.
  const service = new pg.Client(backend.database.url);
  await service.connect();
  await service.query('revoke delete on auth.flow_state from postgres, supabase_auth_admin');
  await service.end();
  const revoked = { revoked_at: new Date().toISOString() };
  await asha.from('devices').update(revoked).eq('id', device).throwOnError();
  expect(await isIn(asha)).toBe(false);
});
