/*
 * Tests attachments against a running backend, from the announced size to the removal of the
 * stored bytes. A file is created, sent with PUT to the address it was given, and confirmed; after
 * that it can be downloaded. Instead of waiting, the tests change rows as the database's owner and
 * run the cleanup jobs by name. They share one backend, and the last test replaces a database
 * function that it doesn't restore, so it has to stay last.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { runJob, type Sender, senders } from '../tests/sender.fixture.ts';

const backend = await ownBackend();
/**
 * Runs as the owner, which lets tests backdate rows and look into storage and the vault. The Row
 * type is the caller's claim and isn't checked.
 */
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

/**
 * Returns the data on success, or the HTTP status merged with the JSON error body on failure, so
 * tests can compare either result directly.
 */
const ask = async (who: Sender, wish: object) => {
  const { data, error } = await who.client.functions.invoke('media-upload', { body: wish });
  if (!error) return data;
  const { status } = error.context;
  return { status, ...(await error.context.json()) };
};
/**
 * The hash is the same for every file and isn't computed from the content, so in these tests the
 * size is what tells a complete file from a partial one.
 */
const create = (who: Sender, conversationId: string, size: number) =>
  ask(who, { action: 'create', conversationId, size, hash: 'a'.repeat(64) });
const confirm = (who: Sender, mediaId: string) => ask(who, { action: 'confirm', mediaId });

async function upload(who: Sender, conversation: string, content: string): Promise<string> {
  // The length counts UTF-16 units, which equals the bytes sent only for ASCII. 'sealed bytes'
  // gives 12 for both, but 'é' would announce 1 and send 2.
  const { mediaId, upload } = await create(who, conversation, content.length);
  const { url, headers } = upload;
  expect((await fetch(url, { method: 'PUT', headers, body: content })).ok).toBe(true);
  expect(await confirm(who, mediaId)).toEqual({ objectId: expect.any(String) });
  return mediaId;
}

/**
 * Downloads a file as the app does: without the official client, and with only the access token.
 */
async function download({ claims }: Sender, mediaId: string, mode = '&mode=url') {
  const answer = await fetch(
    `${backend.address}/functions/v1/media-download?id=${mediaId}${mode}`,
    { headers: { authorization: `Bearer ${backend.tokens.sign(claims)}` } },
  );
  // A refusal comes back as a number and a file as text, so one expectation can cover both, as in
  // ['old', 404].
  if (!answer.ok) return answer.status;
  // With mode=url the answer is JSON holding an address, which is then fetched without the access
  // token. With an empty mode the answer is the file itself.
  return mode ? (await fetch((await answer.json()).url)).text() : answer.text();
}

test('a file reaches the members of its conversation and nobody else', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const chat = await asha.startsChat(bela);
  const media = await upload(asha, chat, 'sealed bytes');
  expect(await download(bela, media)).toBe('sealed bytes');
  expect(await download(bela, media, '')).toBe('sealed bytes');
  // An outsider gets the same 404 as for a deleted file, whereas a malformed id gets 400.
  expect(await download(stranger, media)).toBe(404);
  expect(await download(bela, 'nonsense')).toBe(400);

  expect((await create(stranger, chat, 1)).error).toBe(
    'You are not a member of this conversation.',
  );
  const bucket = bela.client.storage.from('halu-media');
  // Even a member sees nothing in the bucket directly: listing succeeds with an empty result,
  // while uploading fails.
  expect((await bucket.list()).data).toEqual([]);
  expect((await bucket.upload('own', 'x')).error).toBeTruthy();
});

test('people who have left a group can open and forward the files of their time there, but no later ones', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const p_conversation_id = await asha.startsGroup(bela);
  // The early file must be uploaded before bela is removed, because the test compares it with one
  // uploaded afterwards.
  const [to, early] = [
    await bela.startsChat(chandra),
    await upload(asha, p_conversation_id, 'old'),
  ];
  await asha.call('remove_group_member', { p_conversation_id, p_user_id: bela.id });
  const late = await upload(asha, p_conversation_id, 'new');
  const forward = (p_media_id: string) =>
    bela.call('forward_media', { p_media_id, p_conversation_id: to });
  expect([await download(bela, early), await download(bela, late)]).toEqual(['old', 404]);
  // Forwarding returns a new media id. Chandra was never in the group and can open the file
  // through that id.
  expect(await download(chandra, await forward(early))).toBe('old');
  await expect(forward(late)).rejects.toThrow('no longer available');
});

test('a file can be opened only after it has arrived completely, and 50 MB is the limit', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const tooLarge = { status: 413, code: 'PT413', error: 'Halu can send files up to 50 MB.' };
  // The limit is 50 × 1024 × 1024 = 52,428,800 bytes. One byte more is refused on creation, and
  // the next call shows that exactly the limit is accepted.
  expect(await create(asha, chat, 52_428_801)).toEqual(tooLarge);
  const { mediaId, upload } = await create(asha, chat, 52_428_800);
  expect((await confirm(asha, mediaId)).error).toContain('not arrived');

  // Only 7 of the announced 52,428,800 bytes are sent. The mismatch shows on confirming, and the
  // file stays unavailable to the other member.
  await fetch(upload.url, { method: 'PUT', body: 'cut off' });
  expect((await confirm(asha, mediaId)).error).toBe('The file was damaged on its way.');
  expect(await download(bela, mediaId)).toBe(404);
  // These lack an action, lack the fields for creating, or have an id of the wrong type. Each must
  // still be answered with a JSON error, which ask needs to parse.
  for (const wish of [{}, { action: 'create' }, { action: 'confirm', mediaId: 7 }])
    expect(await ask(asha, wish)).toMatchObject({
      status: expect.any(Number),
      error: expect.any(String),
    });
});

test('a forwarded file stays when the original is deleted, and is deleted with its last message', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const [from, to] = [await asha.startsChat(bela), await bela.startsChat(chandra)];
  const media_id = await upload(asha, from, 'sealed bytes');
  const original = await asha.writes(from, { media_id });
  const forward = (who: Sender) =>
    who.call('forward_media', { p_media_id: media_id, p_conversation_id: to });
  const copy = await forward(bela);
  // The two refusals have different causes: chandra isn't in the conversation the file comes from,
  // and asha isn't in the one it would go to.
  await expect(forward(chandra)).rejects.toThrow('This file is no longer available.');
  await expect(forward(asha)).rejects.toThrow('You are not a member');

  const forwarded = await bela.writes(to, { media_id: copy });
  // Bela's message names asha's file. Deleting that message must not delete the file.
  const trick = await bela.writes(from, { media_id });
  await bela.call('delete_message', { p_message_id: trick.id });
  expect(await download(bela, media_id)).toBe('sealed bytes');

  await asha.call('delete_message', { p_message_id: original.id });
  // The original id stops working as soon as its message is deleted, before any job has run.
  expect(await download(bela, media_id)).toBe(404);
  // This run must spare the stored bytes, since the forwarded message still needs them.
  await runJob(backend, 'files without an attachment');
  expect(await download(chandra, copy)).toBe('sealed bytes');
  // Expiring the last message starts the removal. The message has to be gone before the job for
  // files without an attachment can find the file unused, hence the order of the two jobs.
  await sql('update public.messages set expires_at = now() where id = $1', [forwarded.id]);
  await runJob(backend, 'expired messages');
  await runJob(backend, 'files without an attachment');
  // A select without columns returns an empty object per row, so an empty list means that no row
  // matched.
  const stored = () => sql('select from storage.objects where name = $1', [media_id]);
  // The stored object may outlast the job that starts its removal, so this polls instead of
  // checking once.
  await expect.poll(stored).toEqual([]);
  // The record of a dropped file is kept for a while. Backdating it by three hours makes it old
  // enough for the job to clear.
  await sql(`update public.dropped_files set dropped_at = now() - interval '3 hours'`);
  await runJob(backend, 'removed files');
  expect(await sql('select from public.dropped_files')).toEqual([]);
});

test('a file that was never sent is deleted after 30 days', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const [sent, forgotten] = [
    await upload(asha, chat, 'sent'),
    await upload(asha, chat, 'forgotten'),
  ];
  await asha.writes(chat, { media_id: sent });
  // Moves all media back, including the sent file, so its survival is due to its message and not
  // to its age. The shifts add up: 29 days, then 1 more, makes 30.
  const daysPass = (days: number) =>
    sql('update public.media set created_at = created_at - $1::interval', [`${days} days`]);
  await daysPass(29);
  await runJob(backend, 'attachments that were never sent');
  expect(await download(bela, forgotten)).toBe('forgotten');
  await daysPass(1);
  await runJob(backend, 'attachments that were never sent');
  expect([await download(bela, sent), await download(bela, forgotten)]).toEqual(['sent', 404]);
});

test('a file is deleted if it is larger than announced, or arrives after its row was deleted', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  // Both will receive the 4 bytes of 'four'. That is too many for the first, announced as 1, and
  // right for the second, announced as 4.
  const [large, late] = [await create(asha, chat, 1), await create(asha, chat, 4)];
  const cleanUp = async () => {
    for (const job of [
      'files larger than announced',
      'removed files',
      'files without an attachment',
    ])
      await runJob(backend, job);
  };
  // Attaching the large file to a message means that its size, and not the lack of a message, must
  // be what gets it deleted.
  await asha.writes(chat, { media_id: large.mediaId });
  await sql('delete from public.media where id = $1', [late.mediaId]);
  // The first cleanup runs while nothing has arrived yet. The upload addresses still work
  // afterwards, so the second one has to catch files that come late.
  await cleanUp();
  for (const { upload } of [large, late])
    expect((await fetch(upload.url, { method: 'PUT', body: 'four' })).ok).toBe(true);
  await cleanUp();
  // The ids are nested in a second array because any ($1) takes the whole list as one parameter.
  const stored = () =>
    sql('select from storage.objects where name = any ($1)', [[large.mediaId, late.mediaId]]);
  await expect.poll(stored).toEqual([]);
});

test('a copy of the database, which has the same secrets, cannot remove files of the original', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const media = await upload(asha, chat, 'sealed bytes');
  // The request carries the real secret, so the 403 can't come from a wrong one. What doesn't
  // match is the removal id, which is random and belongs to no removal of this database.
  const [secret] = await sql<{ value: string }>(
    "select decrypted_secret as value from vault.decrypted_secrets where name = 'server_secret'",
  );
  const answer = await fetch(`${backend.address}/functions/v1/remove-files`, {
    method: 'POST',
    headers: { authorization: `Bearer ${secret?.value}` },
    body: JSON.stringify({ removal: randomUUID(), bucket: 'halu-media', names: [media] }),
  });
  expect(answer.status).toBe(403);
  expect(await download(bela, media)).toBe('sealed bytes');
});

test('a failure of the database is reported with its code, not as a missing sign-in', async () => {
  const [asha] = await senders(backend, 'asha');
  // From here on, each call of my_id fails as a cancelled statement would, with the code 57014.
  await sql(`create or replace function public.my_id() returns uuid language plpgsql as $$
    begin raise 'canceling statement due to statement timeout' using errcode = '57014'; end $$`);
  for (const name of ['media-upload', 'turn-credentials', 'payment-link', 'google-token']) {
    const { error } = await asha.client.functions.invoke(name, { body: { action: 'create' } });
    // A 502 with the database's own code lets a caller tell an outage from a missing sign-in,
    // which would call for signing in again.
    expect([error.context.status, (await error.context.json()).code]).toEqual([502, '57014']);
  }
});
