/*
 * Runs the app on simulated devices against a shared server and checks that messages stay
 * readable, or fail in the expected way, when something is lost, restored or altered. Most tests
 * send through the server and then decrypt the whole chat again from its rows, so messages that
 * were read before must still give their text. A failed message appears as the name of its error,
 * in its place among the texts. Damage is done from outside the app: by deleting a secret,
 * swapping files while the app is dead, or updating rows on the server.
 */
import { cpSync, mkdirSync, renameSync, rmdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import type { Device } from '../../../test/device';
import { type Person, person } from '../../../test/person';
import { onServer } from '../../../test/sharedDatabase';
import { allowWarnings, expectWarnings } from '../../../test/warnings';

const sessionOf = ({ app }: Device) => app.requireSession();

async function chatBetween(one: Person, other: Person): Promise<string> {
  const { data } = await one.phone.app.supabase
    .rpc('create_direct_conversation', { p_other_user_id: other.id })
    .throwOnError();
  return data;
}

async function send(from: Device, conversationId: string, text: string): Promise<string> {
  const { cryptoManager, keyDirectory, supabase } = from.app;
  const { userId, deviceId } = sessionOf(from);
  const id = crypto.randomUUID();
  // The id is chosen before encrypting, because it is part of the context. `read` rebuilds the
  // same context from the stored row, so all three values must match what `send_message` stores.
  const context = { conversationId, messageId: id, senderDeviceId: deviceId };
  const recipients = await keyDirectory.getConversationRecipients(conversationId);
  await supabase
    .rpc('send_message', {
      p_id: id,
      p_conversation_id: conversationId,
      p_sender_device_id: deviceId,
      p_ciphertext: await cryptoManager.encryptMessage(userId, text, context, recipients),
      p_message_type: 'text',
    })
    .throwOnError();
  return id;
}

/** Decrypts all messages of a chat. For one that fails, returns the name of the error's class. */
async function read(on: Device, conversationId: string): Promise<string[]> {
  const { cryptoManager, keyDirectory, supabase } = on.app;
  const { userId, deviceId } = sessionOf(on);
  const { data } = await supabase
    .from('messages')
    .select()
    .eq('conversation_id', conversationId)
    .order('created_at')
    .throwOnError();
  const texts = [];
  // One message at a time, oldest first, so that each is decrypted with the sessions that the
  // earlier ones have left.
  for (const row of data) {
    const sender = (await keyDirectory.getKeys([row.sender_device_id])).get(row.sender_device_id);
    const context = {
      conversationId,
      messageId: row.id,
      senderDeviceId: row.sender_device_id,
    };
    texts.push(
      await cryptoManager
        .decryptMessage(userId, deviceId, row.ciphertext, context, sender?.publicKey ?? '')
        .catch((error) => error.name),
    );
  }
  return texts;
}

/** The number of unclaimed one-time prekeys, and the published signed prekey. */
async function published(on: Device) {
  const { deviceId } = sessionOf(on);
  const { data } = await on.app.supabase
    .rpc('get_prekey_status', { p_device_id: deviceId })
    .throwOnError();
  return data[0];
}

test('messages reach every device of both people, across restarts', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const tablet = await bela.addsDevice();
  const chat = await chatBetween(asha, bela);
  await send(asha.phone, chat, 'hello');
  await bela.restarts();
  expect(await read(bela.phone, chat)).toEqual(['hello']);
  await send(bela.phone, chat, 'and you?');
  await asha.restarts();
  // Includes the phones that wrote the messages, which have to show their own texts too.
  for (const device of [asha.phone, bela.phone, tablet])
    expect(await read(device, chat)).toEqual(['hello', 'and you?']);
});

test('a phone without its session store gets a new session after one lost message', async () => {
  expectWarnings(/session with device is broken/);
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await chatBetween(asha, bela);
  await send(asha.phone, chat, 'one');
  await read(bela.phone, chat);
  // This answer matters. Once asha's phone has read it, her session no longer sends its prekey
  // header, so "three" can only be opened with a session that bela's phone already has.
  await send(bela.phone, chat, 'two');
  await read(asha.phone, chat);

  const before = await published(bela.phone);
  // Without this key the stored sessions can't be read. The service then treats the device as new:
  // it wipes the store and publishes fresh prekeys.
  bela.phone.secrets.delete(`halu.${bela.id}.ratchet_store_key`);
  await bela.restarts();
  // The published prekeys had become useless, so new ones are published.
  await expect.poll(() => published(bela.phone)).toMatchObject({ one_time_count: 100 });
  // The count alone would not show that the signed prekey was replaced too.
  expect((await published(bela.phone))?.signed_prekey_id).not.toBe(before?.signed_prekey_id);

  await send(asha.phone, chat, 'three');
  expect((await read(bela.phone, chat)).at(-1)).toBe('SessionNotFoundError');
  // The phone automatically answers with a control message, which starts a new session.
  await expect.poll(() => read(asha.phone, chat)).toContain('ControlMessageHandled');
  // Reading the control message has made the new session the active one on asha's phone, so this
  // message is encrypted with it.
  await send(asha.phone, chat, 'four');
  expect((await read(bela.phone, chat)).at(-1)).toBe('four');
});

test('a database that could not be opened at the start is opened 30 seconds later', async () => {
  allowWarnings(/failed|not opened/);
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await chatBetween(asha, bela);
  await asha.sends(chat, 'hello');
  await bela.chats.load();
  bela.phone.kill();
  const file = path.join(bela.phone.folder, `halu_${bela.id}.db`);
  renameSync(file, `${file}.away`);
  // A directory in place of the file makes opening fail, while the real database stays intact
  // under its other name.
  mkdirSync(file);
  await bela.restarts();
  rmdirSync(file);
  renameSync(`${file}.away`, file);
  const texts = async () =>
    (await bela.phone.app.databaseService.getMessages(chat)).map(({ content }) => content);
  // The file is back in place, but nothing has opened it again yet.
  expect(await texts()).toEqual([]);
  // This is the service's retry delay. The retry calls `start` again, which also opens the
  // database again.
  bela.phone.waits(30_000);
  await expect.poll(texts).toEqual(['hello']);
});

test('an unreadable story requests no new session, because it belongs to no chat', async () => {
  expectWarnings(/session with device is broken/);
  const [asha, bela] = [await person('asha'), await person('bela')];
  // Asha starts this session, so it claims a prekey of bela's phone and leaves her own 100
  // complete for the check at the end.
  await send(asha.phone, await chatBetween(asha, bela), 'one');
  const { userId, deviceId } = sessionOf(bela.phone);
  const { cryptoManager, keyDirectory } = asha.phone.app;
  const context = {
    conversationId: `story:${asha.id}`,
    messageId: crypto.randomUUID(),
    senderDeviceId: sessionOf(asha.phone).deviceId,
  };
  // A story has no conversation to look up recipients in, so the device is named directly.
  const recipients = [...(await keyDirectory.getKeys([deviceId])).values()];
  const story = await cryptoManager.encryptMessage(asha.id, 'story', context, recipients);

  bela.phone.secrets.delete(`halu.${bela.id}.ratchet_store_key`);
  await bela.restarts();
  await expect.poll(() => published(bela.phone)).toMatchObject({ one_time_count: 100 });
  const senderKey = String(await cryptoManager.getIdentityPublicKey(asha.id));
  const reading = bela.phone.app.cryptoManager.decryptMessage(
    userId,
    deviceId,
    story,
    context,
    senderKey,
  );
  // Bela's phone has not answered, so the story still carries the prekey header of asha's session.
  // The header names prekeys that were lost with the store, hence this error and not a missing
  // session.
  await expect(reading).rejects.toThrow('Prekey not available');
  // A reset that is not sent can't be polled for, so this leaves enough time for one to show up.
  await new Promise((resolve) => setTimeout(resolve, 300));
  // A new session would have claimed one of them.
  expect(await published(asha.phone)).toMatchObject({ one_time_count: 100 });
});

test('a device that was restored from a backup uses no key a second time', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await chatBetween(asha, bela);
  await send(asha.phone, chat, 'one');
  await read(bela.phone, chat);
  await send(bela.phone, chat, 'two');
  await read(asha.phone, chat);

  const { folder } = asha.phone;
  asha.phone.kill();
  // Copied while the app is dead and before "three" is sent, so the copy knows nothing of that
  // message.
  cpSync(folder, `${folder}-backup`, { recursive: true });
  await asha.restarts();
  await send(asha.phone, chat, 'three');
  asha.phone.kill();
  rmSync(folder, { recursive: true });
  renameSync(`${folder}-backup`, folder);
  await asha.restarts();
  // Continuing from the copied sessions could repeat the keys of "three". The service asks the
  // server for the last message this device sent, finds it missing from the local data, and renews
  // all sessions first.
  await send(asha.phone, chat, 'four');
  expect(await read(bela.phone, chat)).toEqual(['one', 'two', 'three', 'four']);
});

test.each([
  ['key', 'identity_public_key', () => 'A'.repeat(43)],
  ['owner', 'user_id', ({ id }: Person) => id],
])('nothing is sent to a device that has another %s than before', async (_, column, other) => {
  const [asha, bela, eve] = [await person('asha'), await person('bela'), await person('eve')];
  // Makes asha's phone remember the key and owner of bela's device, which the later attempts are
  // compared with.
  await send(asha.phone, await chatBetween(asha, bela), 'hello');
  const { deviceId } = sessionOf(bela.phone);
  const known = async () => (await asha.phone.app.keyDirectory.getKeys([deviceId])).get(deviceId);
  const before = await known();

  await onServer((query) =>
    query(`update public.devices set ${column} = $2 where id = $1`, [deviceId, other(eve)]),
  );
  // The chat must be with whoever owns the device now, or it would not be among the recipients. In
  // the owner case that is eve.
  const chat = await chatBetween(asha, column === 'user_id' ? eve : bela);
  // The second attempt follows a restart, so the refusal can't depend on memory alone, and the
  // first attempt must not have stored the changed values.
  for (let times = 0; times < 2; times++) {
    await expect(send(asha.phone, chat, 'secret')).rejects.toThrow(
      `Identity key for device ${deviceId} changed unexpectedly`,
    );
    await asha.restarts();
  }
  expect(await known()).toMatchObject({ publicKey: before?.publicKey, userId: bela.id });

  // Nothing is sent either if the known keys can't be read.
  await asha.phone.app.databaseService.withConnection((connection) =>
    connection.execute('ALTER TABLE device_keys RENAME TO damaged'),
  );
  // The read error has to stop the sending. Taken for an empty list, it could make the changed
  // device look like one seen for the first time.
  await expect(send(asha.phone, chat, 'secret')).rejects.toThrow('no such table');
});

test('a signing key with an invalid binding is neither pinned nor in safety numbers', async () => {
  expectWarnings(/invalid identity binding/, /rejected prekey bundle/);
  const [asha, bela] = [await person('asha'), await person('bela')];
  const { deviceId } = sessionOf(bela.phone);
  const forged = 'A'.repeat(43);
  // Replaces only the signing key, so the identity binding that was published with it no longer
  // fits.
  await onServer((query) =>
    query('update public.device_keys set signing_public_key = $2 where device_id = $1', [
      deviceId,
      forged,
    ]),
  );
  const { keyDirectory } = asha.phone.app;
  expect(await keyDirectory.getUserKeys(bela.id)).not.toContain(forged);
  await expect(send(asha.phone, await chatBetween(asha, bela), 'secret')).rejects.toThrow();
  // The device itself is still known by its identity key. Only the signing key is left out.
  expect(await keyDirectory.trusted(deviceId)).toMatchObject({ signingKey: null });
});

test("both people's phones compute the same safety number", async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const [seenByAsha, seenByBela] = await Promise.all(
    [asha, bela].map(async ({ phone }) => {
      const { keyDirectory, cryptoManager } = phone.app;
      const parties = [];
      // Each phone collects the keys through its own directory, so equal numbers mean that both
      // see the same keys for both people.
      for (const { id } of [asha, bela])
        parties.push({ userId: id, keys: await keyDirectory.getUserKeys(id) });
      const [mine, theirs] = parties;
      return mine && theirs && cryptoManager.computeSafetyNumber(mine, theirs);
    }),
  );
  // Twelve groups of five digits, 60 in all. This check also rules out two undefined results,
  // which would pass the comparison below.
  expect(seenByAsha).toMatch(/^(\d{5} ){11}\d{5}$/);
  expect(seenByAsha).toBe(seenByBela);
});
