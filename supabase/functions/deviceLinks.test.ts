/*
 * Plays both sides of signing in a new device against one backend for the whole file, then checks
 * the transfer of a history, backups and the renewal of Google tokens. newLink() acts as the new
 * device and holds its claim key, while withDevice() gives a signed-in person with a device who
 * can approve. ask() sends the requests of both to the function. onServer() works as the
 * database's owner, to make time pass, to look at stored rows, and to call procedures singly where
 * a test has to act between two of them.
 */
import { createHash, randomBytes } from 'node:crypto';
import { createClient } from '@supabase/supabase-js';
import { expect, test } from 'vitest';
import { PUBLIC_KEY } from '../../dev-backend/tokens.ts';
import { type Caller, ownBackend } from '../../test/backend.ts';
import { openMailedLink } from '../../test/mailedLink.ts';
import { runJob, untilWaiting } from '../tests/sender.fixture.ts';

const backend = await ownBackend();
const newKey = () => randomBytes(32).toString('base64url');
const onServer = <Row>(sql: string, values: unknown[] = []) =>
  backend.database.asOwner((query) => query<Row>(sql, values));

async function ask(body: object, who = backend.signedOut, headers = {}) {
  const { data, error } = await who.functions.invoke('device-link', { body, headers });
  return error ? { refused: error.context.status } : data;
}

const withDevice = async (name: string) => addDevice(await backend.signedIn(name));
async function addDevice(who: Caller) {
  const { data } = await who
    .from('devices')
    .insert({ identity_public_key: newKey() })
    .select('id')
    .single();
  // Adds the ID to the client itself. A second device of the same account needs another client, or
  // it would overwrite the first ID.
  return Object.assign(who, { deviceId: String(data?.id) });
}
type Owner = Awaited<ReturnType<typeof addDevice>>;

async function newLink(headers = {}) {
  const [claimKey, publicKey] = [randomBytes(32).toString('hex'), newKey()];
  const secretHash = createHash('sha256').update(claimKey).digest('hex');
  const create = { action: 'create', secretHash, publicKey, deviceLabel: 'Laptop' };
  const { linkId, refused } = await ask(create, backend.signedOut, headers);
  return {
    linkId,
    refused,
    poll: (key = claimKey) => ask({ action: 'poll', linkId, claimKey: key }),
    cancel: (key = claimKey) => ask({ action: 'cancel', linkId, claimKey: key }),
    approve: (who: Owner, other = {}) =>
      ask(
        {
          action: 'approve',
          linkId,
          publicKey,
          deviceId: who.deviceId,
          senderPublicKey: newKey(),
          ...other,
        },
        who,
      ),
  };
}

const signInWith = (token_hash: string) => signIn({ token_hash });
async function signIn(by: { token_hash: string } | { email: string; token: string }) {
  const { auth } = createClient(backend.address, PUBLIC_KEY, { auth: { autoRefreshToken: false } });
  return (await auth.verifyOtp({ ...by, type: 'magiclink' })).data.user?.id;
}

test('a claim key signs in one device once, however often and fast it polls', async () => {
  const [asha, eve, link] = await Promise.all([withDevice('asha'), withDevice('eve'), newLink()]);
  const inspect = { action: 'inspect', linkId: link.linkId };
  expect(await link.poll()).toEqual({ status: 'pending' });
  expect(await ask(inspect)).toEqual({ refused: 401 });
  expect(await ask(inspect, asha)).toEqual({ deviceLabel: 'Laptop' });
  // Each attempt has one wrong field, and the answer is the same 404 as when no link is found. The
  // correct approval afterwards shows that failed attempts do not use up the code.
  for (const wrong of [{ publicKey: newKey() }, { deviceId: eve.deviceId }])
    expect(await link.approve(asha, wrong)).toEqual({ refused: 404 });
  expect(await link.approve(asha)).toEqual({});
  expect(await link.approve(eve)).toEqual({ refused: 404 });
  expect(await ask(inspect, asha)).toEqual({ refused: 404 });

  // A wrong key must learn nothing and change nothing: it gets `expired` although the link is
  // approved, and the polls after it still succeed.
  const guessed = randomBytes(32).toString('hex');
  await link.cancel(guessed);
  expect(await link.poll(guessed)).toEqual({ status: 'expired' });
  // Some of the simultaneous polls may be told to ask again and have no token, so flatMap() drops
  // them. At least one must succeed, and all tokens must equal that of a later poll.
  const answers = await Promise.all([link.poll(), link.poll(), link.poll()]);
  const { tokenHash } = await link.poll();
  expect(new Set(answers.flatMap((answer) => answer.tokenHash ?? []))).toEqual(
    new Set([tokenHash]),
  );
  expect(JSON.stringify(await onServer('select * from device_link_requests'))).not.toContain(
    tokenHash,
  );
  expect(await signInWith(tokenHash)).toBe(asha.id);
  expect(await signInWith((await link.poll()).tokenHash)).toBeUndefined();
});

type Link = Awaited<ReturnType<typeof newLink>>;
const age = ({ linkId }: Link, by: string) =>
  onServer('update device_link_requests set expires_at = expires_at - $2::interval where id = $1', [
    linkId,
    by,
  ]);

// Each entry has what happens, the status that the next poll must give, and the event itself,
// which comes between approval and poll. The first is the exception: it ends the history but not
// the sign-in.
test.for<[string, string, (link: Link, asha: Owner) => PromiseLike<unknown>]>([
  [
    'its history is cancelled',
    'approved',
    (link, asha) => asha.rpc('cancel_transfer', { p_id: link.linkId }),
  ],
  ['the new device gives up', 'expired', (link) => link.cancel()],
  ['it lies there for minutes', 'expired', (link) => age(link, '7 minutes')],
  [
    'its approver is logged out',
    'expired',
    (_, asha) => asha.from('devices').update({ revoked_at: new Date() }).eq('id', asha.deviceId),
  ],
  [
    'another device is logged out',
    'expired',
    async (_, asha) => {
      // Needs its own client, so that `asha.deviceId` stays that of the approver. Logging out a
      // device that did not approve the link ends it too.
      const { deviceId } = await addDevice(await backend.signedInAgain(asha));
      await asha.from('devices').update({ revoked_at: new Date() }).eq('id', deviceId);
    },
  ],
  [
    'a new password or "Log out all other devices" has ended its approver’s sign-in',
    'expired',
    (_, asha) => onServer('delete from auth.sessions where id = $1', [asha.sessionId]),
  ],
])('an approved link, after %s, is %s', async ([, status, happens]) => {
  const [asha, link] = await Promise.all([withDevice('asha'), newLink()]);
  await link.approve(asha);
  await happens(link, asha);
  expect((await link.poll()).status).toBe(status);
});

/** Database calls of the function before and after it creates a sign-in token. */
const CLAIM =
  'select public.claim_device_link(id, claim_hash) from device_link_requests where id = $1';
const KEEP = `select public.keep_link_token($1, 'sealed') as "isKept"`;

test('the digits that the sign-in service creates for each link cannot be used to sign in', async () => {
  const [asha, link] = await Promise.all([withDevice('asha'), newLink()]);
  await link.approve(asha);
  // Brings the link into the state in which its token is being made, as poll() does before it
  // calls generateLink().
  await onServer(CLAIM, [link.linkId]);
  const { admin } = createClient(backend.address, backend.tokens.secretKey).auth;
  const email = String((await admin.getUserById(asha.id)).data.user?.email);
  // The link's key is the hash of its digits, so a device that has the key can find them.
  const made = (await admin.generateLink({ type: 'magiclink', email })).data.properties;
  expect(await onServer(KEEP, [link.linkId])).toEqual([{ isKept: true }]);

  // The digits come first, because signing in with the hash uses up the token. That the hash works
  // afterwards shows that only the digits were disabled.
  expect(await signIn({ email, token: String(made?.email_otp) })).toBeUndefined();
  expect(await signInWith(String(made?.hashed_token))).toBe(asha.id);
});

test('an intruder who is logged out cannot sign in again with a link that they have approved', async () => {
  const asha = await withDevice('asha');
  const intruder = await addDevice(await backend.signedInAgain(asha));
  // One link's token is already fetched when the intruder is logged out, the other's is still
  // being made. Both must become useless.
  const [link, late] = await Promise.all([newLink(), newLink()]);
  for (const one of [link, late]) await one.approve(intruder);
  const { tokenHash } = await link.poll();
  const [account] = await onServer<{ email: string }>(
    'select email from auth.users where id = $1',
    [asha.id],
  );
  // With this flow the mailed link leads to an address with `code`, which the last check looks
  // for. The mail is sent before the log-out, which must spare it.
  const { auth } = createClient(backend.address, PUBLIC_KEY, { auth: { flowType: 'pkce' } });
  await auth.resetPasswordForEmail(String(account?.email));

  // Another sign-in token is being created at that moment.
  await onServer(CLAIM, [late.linkId]);
  const now = new Date().toISOString();
  await asha.from('devices').update({ revoked_at: now }).eq('id', intruder.deviceId).throwOnError();
  expect(await onServer(KEEP, [late.linkId])).toEqual([{ isKept: false }]);
  expect(await signInWith(tokenHash)).toBeUndefined();

  // The link in asha's email still lets her set a new password.
  expect(await openMailedLink(backend.mailbox.messages[0]?.link)).toMatch(/[?&]code=/);
});

test('logging out a device and fetching a sign-in that it has approved never block each other', async () => {
  const asha = await withDevice('asha');
  const [first, second] = [await newLink(), await newLink()];
  for (const link of [first, second]) await link.approve(asha);
  // Returns the promises inside an object. A promise returned on its own would be awaited before
  // the transaction ends, and both wait for the lock that only this end releases.
  const { loggedOut, claimed } = await backend.database.asOwner(async (query) => {
    // Stops the log-out after it has ended the sign-in, and before it ends the second link.
    await query('select from device_link_requests where id = $1 for update', [first.linkId]);
    const revoked = asha.from('devices').update({ revoked_at: new Date() });
    // A query of supabase-js is sent only when then() is called, so this starts the log-out
    // without waiting for it.
    const loggedOut = revoked.eq('id', asha.deviceId).then(({ error }) => error);
    await untilWaiting(backend, 1);
    // Started only once the log-out is stuck, and must then wait in turn. If the two took their
    // locks in opposite orders, Postgres would end one with a deadlock error, which the results
    // below rule out.
    const claimed = onServer(CLAIM, [second.linkId]);
    await untilWaiting(backend, 2);
    return { loggedOut, claimed };
  });
  expect(await Promise.all([loggedOut, claimed])).toEqual([
    null,
    [{ claim_device_link: { status: 'expired' } }],
  ]);
});

test('"Log out all other devices" also ends a link whose sign-in token was fetched but not used', async () => {
  const [asha, link] = await Promise.all([withDevice('asha'), newLink()]);
  await link.approve(asha);
  const { tokenHash } = await link.poll();
  expect((await asha.rpc('end_other_sign_ins')).error).toBeNull();
  // The poll has already handed out the token, so ending the link is not enough: the token itself
  // must stop working.
  expect(await signInWith(tokenHash)).toBeUndefined();
  expect(await link.poll()).toEqual({ status: 'expired' });
});

test('a link’s code is valid for two minutes, and one network address can have fifty at a time', async () => {
  const from = { 'cf-connecting-ip': '203.0.113.7' };
  const [asha, link] = await Promise.all([withDevice('asha'), newLink(from)]);
  // With the first link that makes 53 from this address, three more than the fifty allowed.
  const more = await Promise.all(Array.from({ length: 52 }, () => newLink(from)));
  expect(more.flatMap(({ refused }) => refused ?? [])).toEqual([429, 429, 429]);
  expect((await newLink()).refused).toBeUndefined();

  await age(link, '2 minutes');
  expect(await link.poll()).toEqual({ status: 'expired' });
  expect(await link.approve(asha)).toEqual({ refused: 404 });
  // The link that ran out has made room: 49 of the fifty are left, so one more fits.
  expect((await newLink(from)).refused).toBeUndefined();
});

test.for(['complete_transfer', 'cancel_transfer', 'time'])(
  'only the account can upload and read its chunks, from the approval until %s',
  async (end) => {
    const [asha, eve] = await Promise.all([withDevice('asha'), withDevice('eve')]);
    const p_ephemeral_public_key = newKey();
    const p_id = (await asha.rpc('create_transfer_request', { p_ephemeral_public_key })).data;
    const approve = async (who: Owner) =>
      (
        await who.rpc('approve_transfer_request', {
          p_id,
          p_ephemeral_public_key,
          p_device_id: who.deviceId,
          p_sender_public_key: newKey(),
        })
      ).error?.code;
    const upload = async (who: Caller, idx = 0) =>
      (await who.from('device_transfer_chunks').insert({ request_id: p_id, idx, ciphertext: 'x' }))
        .error?.code;
    const chunks = () =>
      onServer('select from device_transfer_chunks where request_id = $1', [p_id]);

    expect(await upload(asha)).toBe('42501');
    // The entries of an array are evaluated in order, so the sequence counts: a stranger is
    // refused, the owner succeeds once, and a second approval finds nothing left to approve.
    expect([await approve(eve), await approve(asha), await approve(asha)]).toEqual([
      'P0002',
      undefined,
      'P0002',
    ]);
    // 42501 means missing rights and 23505 a duplicate key: even the account cannot upload the
    // same index twice.
    expect([await upload(eve), await upload(asha), await upload(asha)]).toEqual([
      '42501',
      undefined,
      '23505',
    ]);
    for (const table of ['device_link_requests', 'device_transfer_chunks'])
      expect(
        (await eve.from(table).select(table.endsWith('requests') ? 'id' : 'idx')).data,
      ).toEqual([]);
    for (const name of ['complete_transfer', 'cancel_transfer']) await eve.rpc(name, { p_id });
    expect(await chunks()).toHaveLength(1);

    // After the expiry the chunks go with a job, which the test runs itself. The two procedures
    // remove them at once.
    if (end === 'time') {
      await onServer(
        `update device_link_requests set data_expires_at = data_expires_at - interval '1 hour' where id = $1`,
        [p_id],
      );
      await runJob(backend, 'links and transfers that are over');
    } else await asha.rpc(end, { p_id });
    expect(await chunks()).toEqual([]);
    // Uses a new index, so the refusal cannot come from a duplicate.
    expect(await upload(asha, 1)).toBe('42501');
  },
);

test('only the owner can read or replace a backup, and they can store no other file there', async () => {
  const [asha, eve] = await Promise.all([backend.signedIn('asha'), backend.signedIn('eve')]);
  const [hers, his] = [asha.storage.from('halu-backups'), eve.storage.from('halu-backups')];
  const path = `${asha.id}/backup.bin`;
  const options = { contentType: 'application/octet-stream', upsert: true };
  expect((await hers.upload(path, Uint8Array.of(1), options)).error).toBeNull();
  expect(
    (await hers.upload(`${asha.id}/more.bin`, Uint8Array.of(1), options)).error,
  ).not.toBeNull();
  expect((await his.upload(path, Uint8Array.of(2), options)).error).not.toBeNull();
  expect((await his.createSignedUrl(path, 60)).error).not.toBeNull();
  // Listing and removing report no error for files that the caller may not see. They come back
  // empty instead.
  expect((await his.list(asha.id)).data).toEqual([]);
  expect((await his.remove([path])).data).toEqual([]);
});

test('only people who are signed in can have a Google token renewed', async () => {
  const body = { refresh_token: 'old' };
  const renew = async (who: Caller | typeof backend.signedOut) =>
    (await who.functions.invoke('google-token', { body })).error.context.json();
  // Both requests fail, but the different messages show that only the second gets past the check
  // of the sign-in.
  expect(await renew(backend.signedOut)).toEqual({ error: 'Not signed in' });
  expect(await renew(await backend.signedIn('asha'))).toEqual({ error: 'reconnect' });
});
