/*
 * Runs whole apps of several people against a backend to check how unreadable messages are sent
 * again: who gets an answer, which refusals end the attempts, how sending waits and resumes, and
 * who may replace a message. Most tests send hand-made payloads, then poll until the answers have
 * arrived.
 */
import { expect, test } from 'vitest';
import { PUBLIC_KEY } from '../../../dev-backend/tokens.ts';
import { flood } from '../../../test/flood';
import { type Person, people } from '../../../test/person';
import { onServer, setAllowance } from '../../../test/sharedDatabase';

/**
 * The ids are passed on as given, so a test can also ask for messages that the person has no right
 * to.
 */
const asks = ({ phone }: Person, chat: string, ...ids: string[]) =>
  flood(phone.app, [{ chat, payload: { t: 'resend_req', ids } }]);

/** The texts that were sent again in a chat, as this person could decrypt them. */
async function answersTo({ phone: { app } }: Person, chat: string): Promise<string[]> {
  const { userId, deviceId } = app.requireSession();
  const { data: rows } = await app.supabase
    .from('messages')
    .select()
    .eq('conversation_id', chat)
    .eq('only_for', userId)
    .order('created_at')
    .throwOnError();
  const bodies: string[] = [];
  for (const { id: messageId, sender_device_id: senderDeviceId, ciphertext } of rows) {
    const key = (await app.keyDirectory.trusted(senderDeviceId))?.identityKey ?? '';
    const context = { conversationId: chat, messageId, senderDeviceId };
    const text = await app.cryptoManager.decryptMessage(userId, deviceId, ciphertext, context, key);
    // The decrypted text is a resend payload, and its `ps` is the original payload as a JSON
    // string. That takes two parses.
    bodies.push(JSON.parse(JSON.parse(text).ps).body);
  }
  return bodies;
}

test('nobody gets messages again from another chat, from before they joined, or twice', async () => {
  const [asha, bela, eve] = await people('asha', 'bela', 'eve');
  eve.phone.app.userChannel.stop();
  const [direct, group] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  const early = await asha.sends(group, 'before eve');
  await asha.phone.app.groupRepository.addMembers(group, [eve.id]);
  const sent = [await asha.sends(direct, 'for bela'), await asha.sends(group, 'for all')];
  const ids = [early, ...sent, await bela.sends(group, 'of bela')].map(({ id }) => id);
  bela.phone.kill();
  await asks(eve, group, ...ids);
  await expect.poll(() => answersTo(eve, group)).toContain('for all');
  // Asks for everything again, plus one new message. Answers go out in order of age, so once
  // `last` is there, a second `for all` would be in the list before it.
  await asks(eve, group, ...ids, (await asha.sends(group, 'last')).id);
  await expect.poll(() => answersTo(eve, group)).toEqual(['for all', 'last']);
});

test('a refusal by the chat is final, and a request without a token is not', async () => {
  const [asha, bela, eve] = await people('asha', 'bela', 'eve');
  const chat = await asha.startsChat(bela);
  const { supabase, isFinalRefusal } = eve.phone.app;
  const devices = () => supabase.rpc('get_conversation_devices', { p_conversation_id: chat });
  // Eve is not a member of this chat.
  expect(isFinalRefusal((await devices()).error)).toBe(true);
  // Replaces Eve's token with the public key. Such a refusal says nothing about the chat, so a
  // retry can still succeed.
  const withoutToken = devices().setHeader('authorization', `Bearer ${PUBLIC_KEY}`);
  expect(isFinalRefusal((await withoutToken).error)).toBe(false);
});

test('resending waits while the allowance is used up, and continues even after a restart', async () => {
  const [asha, bela] = await people('asha', 'bela');
  bela.phone.app.userChannel.stop();
  const chat = await asha.startsChat(bela);
  const bodies = ['one', 'two', 'three'];
  const ids: string[] = [];
  for (const body of bodies) ids.push((await asha.sends(chat, body)).id);

  let refusals = 0;
  asha.phone.network = async (send) => {
    const response = await send();
    if (response.status === 429) refusals++;
    return response;
  };
  // With the allowance used up, the first answer is refused with 429 and the sender pauses for a
  // minute.
  await setAllowance(asha.id, 'deliveries', -20_000);
  await asks(bela, chat, ...ids);
  await expect.poll(() => refusals).toBe(1);
  // The pending answers are stored in the database, so the new start tries again and meets the
  // second refusal.
  await asha.restarts();
  asha.startsApp();
  await expect.poll(() => refusals).toBe(2);
  await setAllowance(asha.id, 'deliveries');
  await expect
    .poll(() => {
      // Lets the pause between two attempts pass. The answers must then arrive once each and in
      // their old order.
      asha.phone.waits(60_000);
      return answersTo(bela, chat);
    })
    .toEqual(bodies);
});

test('only the sender can replace an unreadable message, and replies then quote the new text', async () => {
  const [asha, bela, eve] = await people('asha', 'bela', 'eve');
  const group = await asha.startsGroup('Trip', bela, eve);
  // Bela is offline until the stored ciphertext has been spoiled, so she never receives a readable
  // copy.
  bela.phone.kill();
  const original = await asha.sends(group, 'at nine');
  await asha.messages.send(group, { t: 'text', body: 'sharp' }, { replyTo: original });
  await onServer((query) =>
    query(`update public.messages set ciphertext = '{}' where id = $1`, [original.id]),
  );
  // Eve claims to resend Asha's message. Bela must go on seeing the error text and not this one.
  const ps = JSON.stringify({ t: 'text', body: 'never' });
  await flood(eve.phone.app, [{ chat: group, payload: { t: 'resend', of: original.id, ps } }]);
  await bela.restarts();
  bela.startsApp();
  await bela.opens(group);
  await bela.sees(group, "This message couldn't be decrypted.", 'sharp');

  // One message is unreadable, so one is requested. Asha's answer then takes its place.
  expect(await bela.phone.app.requestResends(group)).toBe(1);
  await bela.sees(group, 'at nine', 'sharp');
  const [, answer] = await bela.phone.app.databaseService.getMessages(group);
  // The reply's quote must be updated both in the database and in the chat that is already open.
  for (const shown of [answer, bela.messages.chats[group]?.messages[1]])
    expect(shown?.replyPreview).toBe('at nine');
});
