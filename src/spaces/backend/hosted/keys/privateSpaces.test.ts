/*
 * Tests how the key of a private space is made, shared, replaced and used, with several people and
 * devices on one server. Most tests create people, start their apps as actors and make a space
 * with a general channel. They then decide who can hand over the key, by tearing down stores,
 * killing phones or stepping into a device's requests. Results are read from the app and, where
 * the server's view matters, directly from the database. Keys and events arrive at their own pace,
 * so many expectations poll.
 */
import { randomUUID } from 'node:crypto';
import { globSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import type { Device } from '../../../../../test/device.ts';
import { offline, online } from '../../../../../test/network.ts';
import { person } from '../../../../../test/person.ts';
import { onServer } from '../../../../../test/sharedDatabase.ts';
import { expectWarnings } from '../../../../../test/warnings.ts';
import { instantiateTemplate } from '../../../model/instantiateTemplate';
import { seesTexts, spaceWith, started } from '../actors.fixture';
import { toWire } from '../wire';

/**
 * Matches just the start of the text, and can stand for a message within an expected list.
 */
const LOCKED = expect.stringMatching(/^🔒 \*Locked for now\./);

/**
 * Queries the database without going through the app, to prepare states and to see what is really
 * stored.
 */
const sql = <Row>(text: string, values?: unknown[]) =>
  onServer((query) => query<Row>(text, values));

/**
 * Makes an attachment like one that a person picks. The file on disk has a random name, so equal
 * or unusual display names cause no conflict.
 */
function pick(device: Device, name: string, content: string) {
  const file = path.join(device.folder, randomUUID());
  writeFileSync(file, content);
  const { href } = pathToFileURL(file);
  return { id: name, name, mime: 'text/plain', url: href, uri: href };
}

/**
 * Finds the stored objects of a space, whose names start with its id and a slash.
 */
const objectsOf = (spaceId: string) =>
  sql<{ name: string }>(`select name from storage.objects where name like $1 || '/%'`, [spaceId]);

test("two devices of the owner that open a new space at the same moment can read each other's messages", async () => {
  const ashas = await person('Asha');
  const devices = [ashas.phone, await ashas.addsDevice()];
  // The space is created by a direct call before either app starts, so that neither device has a
  // key for it yet.
  const made = instantiateTemplate({
    templateId: 'blank',
    name: 'Club',
    mode: 'private',
    ownerId: ashas.id,
  });
  await ashas.phone.app.supabase.rpc('space_create', { p_payload: toWire(made) }).throwOnError();
  // Both devices learn that there is no key before either of them continues.
  const bothAsked = Promise.withResolvers<void>();
  // The first answer is held back until the second has arrived. From the third on, the promise is
  // already resolved and answers pass at once.
  let asked = 0;
  for (const device of devices)
    device.network = async (send) => {
      const answer = await send();
      if (!answer.url.endsWith('space_member_devices')) return answer;
      if (++asked === 2) bothAsked.resolve();
      return bothAsked.promise.then(() => answer);
    };

  const actors = await Promise.all(devices.map((device) => started(ashas, device)));
  const general = made.space.systemChannelId ?? '';
  // If each device kept a key of its own, one of them couldn't read the other's message.
  await Promise.all(actors.map((actor, index) => actor.says(general, `from ${index}`)));
  // Sorted, because the two messages are sent at the same time and may arrive in either order.
  for (const actor of actors)
    expect((await actor.reads(general)).sort()).toEqual(['from 0', 'from 1']);
});

test('a new member and a new device get the key from any device that is online, and locked messages open', async () => {
  const [ashas, belas] = await Promise.all([person('Asha'), person('Bela')]);
  const [asha, bela] = await Promise.all([started(ashas), started(belas)]);
  const { spaceId, code, general } = await spaceWith('private', asha);
  await asha.says(general, 'नमस्ते 😀');
  // From here on, no running device has the key, so Bela joins without anyone who could share it.
  asha.store.teardown();

  await bela.does.acceptInvite(code);
  await bela.sees(spaceId, ({ loaded }) => loaded).toBe(true);
  await bela.store.loadMessages(general);
  await seesTexts(bela, general).toEqual([LOCKED]);
  await expect(bela.says(general, 'hello')).rejects.toThrow(/^🔒 Waiting for another member/);
  const post = { parentChannelId: general, name: 'Post', content: 'hello' };
  await expect(bela.does.createThread(post)).rejects.toThrow(/^🔒 Waiting for another member/);
  // The refused post must not stay behind in the list of channels.
  expect(bela.store.data[spaceId]?.channels.map(({ name }) => name)).not.toContain('Post');
  // Asha's device finds a member without the key and shares it. Bela's locked message then opens
  // without her loading it again.
  await asha.starts();
  await seesTexts(bela, general).toEqual(['नमस्ते 😀']);
  const { id } = await bela.says(general, 'hello');
  await bela.does.editMessage(id, general, 'hello again');

  // Now Bela's device is the only one left that can give the key to the tablet, although it
  // belongs to another person.
  asha.store.teardown();
  const tablet = await started(ashas, await ashas.addsDevice());
  await tablet.store.loadMessages(general);
  await seesTexts(tablet, general).toEqual(['नमस्ते 😀', 'hello again']);
  await tablet.says(general, 'from the tablet');
  await seesTexts(bela, general).toContain('from the tablet');
});

test('when the last device with the key is gone, the space continues with a new key', async () => {
  const ashas = await person('Asha');
  const asha = await started(ashas);
  const { spaceId, general } = await spaceWith('private', asha);
  await asha.says(general, 'old');
  await ashas.phone.app.spaceFiles.createFolder(spaceId, null, 'Old');
  // Read before the phone is killed, because the new phone needs this id to revoke it.
  const lost = ashas.phone.app.requireSession().deviceId;
  ashas.phone.kill();

  const phone = await ashas.addsDevice();
  const again = await started(ashas, phone);
  // As long as the lost phone is still linked, it might come back and share the key. Sending is
  // refused instead of starting a new key.
  await expect(again.says(general, 'new')).rejects.toThrow('log them out under Linked devices');
  await phone.app.authRepository.revokeDevice(lost);
  await again.says(general, 'new');
  // The old message can't be opened with the second key, so a notice about the earlier key takes
  // its place.
  expect(await again.reads(general)).toEqual([expect.stringContaining('earlier Space key'), 'new']);
  await expect.poll(() => again.store.spaces[spaceId]?.keyVersion).toBe(2);
  // The folder's name was sealed with version 1, which the new phone doesn't have.
  expect((await phone.app.spaceFiles.list(spaceId)).entries).toMatchObject([
    { name: '🔒 Locked file' },
  ]);

  // The lost phone is found again and still has the first key. The other one is off.
  phone.kill();
  ashas.phone.start();
  // The phone was revoked, so it has to log in again, but this doesn't remove the Space key that
  // it has stored.
  await ashas.account.login(ashas.email, ashas.password);
  const found = await started(ashas);
  expect(await found.reads(general)).toEqual(['old', LOCKED]);
  // The space is at version 2 by now. The list tries that version first, fails, and opens the name
  // with version 1.
  expect((await ashas.phone.app.spaceFiles.list(spaceId)).entries).toMatchObject([{ name: 'Old' }]);
});

test('the old phone shares the key even of a space whose topic it has not joined', async () => {
  const ashas = await person('Asha');
  // Add as many older spaces as a device joins topics of.
  await sql(
    `with made as (
       insert into public.spaces (id, owner_id, name, accent, mode)
       select gen_random_uuid(), $1, 'Old', '#123456', 'community' from generate_series(1, 40) returning id
     )
     insert into public.space_members (space_id, user_id) select id, $1 from made`,
    [ashas.id],
  );
  // Started after the 40 spaces exist, so that their topics can take up all places before the
  // private space is added as the 41st.
  const asha = await started(ashas);
  const { general } = await spaceWith('private', asha);
  await asha.says(general, 'old');

  const fresh = await started(ashas, await ashas.addsDevice());
  // The request for the key must reach the old phone in another way than the topic of the space,
  // such as the person's own topic.
  await expect.poll(() => fresh.reads(general)).toEqual(['old']);
});

test('a device without an envelope does not react to its own requests for one', async () => {
  const [ashas, belas] = await Promise.all([person('Asha'), person('Bela')]);
  const [asha, bela] = await Promise.all([started(ashas), started(belas)]);
  const { spaceId, general } = await spaceWith('private', asha, bela);
  await asha.says(general, 'old');
  await expect.poll(() => bela.reads(general)).toEqual(['old']);
  // With both stores down, nobody answers Bela's coming requests, and her app has to start from
  // what it has stored.
  asha.store.teardown();
  bela.store.teardown();
  // As after being logged out and signing in again: the key is still in its secure store.
  await sql('delete from public.space_key_envelopes where device_id = $1', [
    belas.phone.app.requireSession().deviceId,
  ]);

  // Counts how often the device asks for the members' devices, which it does when it looks after
  // the key.
  let wishes = 0;
  belas.phone.network = async (send) => {
    const answer = await send();
    if (answer.url.endsWith('space_member_devices')) wishes++;
    return answer;
  };
  await bela.starts();
  // Each nickname arrives through the space's topic, as do the device's own requests for the key.
  for (const name of ['one', 'two', 'three', 'four', 'five', 'six']) {
    // Sending works without an envelope, because the stored key is enough.
    await bela.says(general, name);
    await bela.does.setNickname(spaceId, bela.id, name);
    // Waiting for the nickname makes sure that the topic has delivered events in this round. If
    // the device reacted to its own requests, the count would grow with the rounds.
    await bela.sees(spaceId, ({ members }) => members.map((one) => one.nickname)).toContain(name);
  }
  // One request for the first load, and one more for each of the two topics that are joined late.
  expect(wishes).toBeLessThanOrEqual(3);
});

test('a device whose identity key has changed gets no envelope, and does not block other devices', async () => {
  expectWarnings(/refusing key change/);
  const [ashas, belas, chands] = await Promise.all([
    person('Asha'),
    person('Bela'),
    person('Chand'),
  ]);
  const [asha, bela, chand] = await Promise.all([started(ashas), started(belas), started(chands)]);
  const { deviceId } = belas.phone.app.requireSession();
  const { code, general } = await spaceWith('private', asha);
  await ashas.startsChat(belas);
  // Lets Asha's phone remember the original identity key of Bela's device. Without this, the
  // changed key below would look like that of a new device.
  await ashas.phone.app.keyDirectory.getKeys([deviceId]);
  // Chand's public key serves as the changed one, because it is valid but differs from the key
  // that Asha's phone knows.
  const { identity } = await chands.phone.app.cryptoManager.getSessionKeys(chand.id);
  await sql('update public.devices set identity_public_key = $2 where id = $1', [
    deviceId,
    identity.pub,
  ]);

  await bela.does.acceptInvite(code);
  // Join without the app. Otherwise Chand's device would share the Space key with Bela's, because
  // it has never seen Bela's original identity key.
  await chands.phone.app.supabase.rpc('space_accept_invite', { p_code: code });
  chand.store.teardown();
  await asha.starts();
  // Lists the people who have a device with an envelope for this space, which the query finds
  // through its general channel.
  const holders = () =>
    sql<{ id: string }>(
      `select user_id as id from public.space_key_envelopes join public.devices on id = device_id
       where space_id = (select space_id from public.space_channels where id = $1)`,
      [general],
    );
  // Wait for Chand's envelope first. Before it exists, the lack of one for Bela could just mean
  // that Asha's device hasn't shared anything yet.
  await expect.poll(holders).toContainEqual({ id: chand.id });
  expect(await holders()).not.toContainEqual({ id: bela.id });
});

test('the server has no readable text or file of a private space, and members can open them until they sign out', async () => {
  const [ashas, belas] = await Promise.all([person('Asha'), person('Bela')]);
  const [asha, bela] = await Promise.all([started(ashas), started(belas)]);
  const { spaceId, general } = await spaceWith('private', asha, bela);
  const { spaceFiles, supabase } = ashas.phone.app;
  const steps: string[] = [];
  // The spaces around the name are sealed with it, and are gone when Bela's list shows the folder
  // below.
  const folder = await spaceFiles.createFolder(spaceId, null, ' Mango folder ');
  const file = await spaceFiles.upload(
    spaceId,
    folder.id,
    pick(ashas.phone, 'mango.txt', 'mango file'),
    (step) => steps.push(step),
  );
  await spaceFiles.rename(file, 'mango-2.txt');
  expect(steps).toEqual(['Encrypting…', 'Uploading…']);
  // Searched words must not reach the tables either, so this comes before they are checked.
  await asha.does.searchMessages(spaceId, 'mango');

  // This new backend has loaded nothing yet, so it doesn't know that the space is private.
  await asha.starts();
  await bela.store.loadMessages(general);
  const attachments = [pick(ashas.phone, 'mango.png', 'mango picture')];
  const backend = ashas.phone.app.chooseBackend();
  const message = await backend.sendMessage({
    channelId: general,
    content: 'mango',
    attachments,
    nonce: 'n',
  });
  await asha.does.editMessage(message.id, general, 'ripe mango', message.attachments);
  await bela.seesMessage(message).toMatchObject({ content: 'ripe mango', encrypted: true });
  const listed = async () => (await belas.phone.app.spaceFiles.list(spaceId)).entries;
  // The newest entry comes first. The size is that of the readable content: "mango picture" has 13
  // characters.
  await expect.poll(listed).toMatchObject([
    { name: 'mango.png', messageId: message.id, size: 13 },
    { name: 'mango-2.txt', mime: 'text/plain', parentId: folder.id },
    { name: 'Mango folder', isFolder: true },
  ]);

  const tables = await sql<{ name: string }>(
    `select format('%I.%I', schemaname, tablename) as name from pg_tables
     where tablename like 'space%' or schemaname in ('realtime', 'storage')`,
  );
  // Each row is compared as one text. It counts if it contains the id of this space, which leaves
  // out other tests' data, and also a readable word or file type. The select has no columns, so a
  // failure shows as a list of empty rows.
  for (const { name } of tables)
    expect(
      await sql(
        `select from ${name} t where t::text like '%' || $1 || '%' and t::text ~* 'mango|text/plain'`,
        [spaceId],
      ),
      name,
    ).toEqual([]);
  const objects = await objectsOf(spaceId);
  // One object for the uploaded file and one for the picture. The folder has none.
  expect(objects).toHaveLength(2);
  for (const { name } of objects) {
    const { publicUrl } = supabase.storage.from('space-media').getPublicUrl(name).data;
    expect(await (await fetch(publicUrl)).text()).not.toContain('mango');
  }

  const { attachmentFiles, fileAt } = belas.phone.app;
  const opened = async (attachment: Parameters<typeof attachmentFiles.decryptedUri>[0]) =>
    new TextDecoder().decode(await fileAt(await attachmentFiles.decryptedUri(attachment)).read());
  // All entries get the same id, so the copies on the device have to be told apart by something
  // else.
  const [shown, stored] = (await listed()).map((entry) => ({
    ...entry,
    id: 'same',
    url: entry.url ?? '',
  }));
  if (!shown || !stored) throw new Error('Not listed.');
  expect(await Promise.all([shown, shown, stored].map(opened))).toEqual([
    'mango picture',
    'mango picture',
    'mango file',
  ]);
  // The right key has just opened this picture, but the copy from then must not be returned for a
  // wrong key.
  await expect(opened({ ...shown, enc: stored.enc })).rejects.toThrow(
    'This file could not be decrypted.',
  );

  const copies = () => globSync('**/space-*', { cwd: belas.phone.folder });
  // Three files were opened, but the picture twice, so two copies remain.
  expect(copies()).toHaveLength(2);
  // Bela's device misses the event of the deletion. It has to notice after reconnecting that the
  // picture is gone, and delete its copy.
  belas.phone.setNetwork(offline);
  await asha.does.deleteMessage(message.id, general);
  belas.phone.setNetwork(online);
  await expect.poll(copies).toHaveLength(1);
  belas.phone.app.cleanUpAccountFiles();
  await belas.account.logout();
  expect(copies()).toEqual([]);
});

test.for(['private', 'community'] as const)(
  'retrying a message reuses its finished uploads: %s',
  async (mode) => {
    const ashas = await person('Asha');
    const asha = await started(ashas);
    const { spaceId, general } = await spaceWith(mode, asha);
    const attachments = [
      pick(ashas.phone, 'चाय 1.txt', 'one'),
      { ...pick(ashas.phone, 'a.svg', 'two'), mime: 'image/svg+xml' },
    ];
    // Once one upload has finished, all requests that start later fail. The message therefore
    // fails with at least one file already stored.
    let hasUploaded = false;
    ashas.phone.setNetwork(async (send) => {
      if (hasUploaded) throw new TypeError('fetch failed');
      const answer = await send();
      hasUploaded ||= answer.url.includes('?token=');
      return answer;
    });
    await asha.store.sendMessage(general, '', null, attachments);
    ashas.phone.network = online;
    // Retries the failed message under the id that it has in the store.
    await asha.store.retryMessage(general, asha.store.messages[general]?.items[0]?.id ?? '');

    const [first, second] = asha.store.messages[general]?.items[0]?.attachments ?? [];
    expect(first).toMatchObject({ name: 'चाय 1.txt', size: 3 });
    // In a private space, the address shows nothing of the name. In a community space, the three
    // characters of "चाय" and the space become four underscores, which gives "____1.txt".
    expect(first?.url).toMatch(mode === 'private' ? /\/e\/[\w-]{36}$/ : /-____1\.txt$/);
    // An SVG image can contain scripts, so it is served as plain bytes that a browser doesn't
    // display as a page.
    expect((await fetch(second?.url ?? '')).headers.get('content-type')).toBe(
      'application/octet-stream',
    );
    // A third object would mean that the retry had uploaded a finished file again.
    expect(await objectsOf(spaceId)).toHaveLength(2);
  },
);
