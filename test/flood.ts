/*
 * Fills chats with many messages quickly. The app's own code encrypts them one by one, and then a
 * single SQL statement stores them all through the same procedure, in the name of the signed-in
 * user.
 */
import { randomUUID } from 'node:crypto';
import type { MessagePayload } from '@/messages/format/payload';
import type { App } from './device.ts';
import { onServer } from './sharedDatabase.ts';

export interface Written {
  chat: string;
  payload: MessagePayload;
}

/**
 * Numbers start at 0, and `chatOf` spreads the messages: with `(n) => chats[n % 2]`, messages 0
 * and 2 go to the first chat and message 1 to the second.
 */
export const texts = (count: number, chatOf: (n: number) => string): Written[] =>
  Array.from({ length: count }, (_, n) => ({
    chat: chatOf(n),
    payload: { t: 'text', body: `message ${n}` },
  }));

/** Sends thousands of messages in seconds, encrypted as in the app but stored all at once. */
export async function flood(app: App, messages: Written[]): Promise<void> {
  // Encrypting comes first, so the slow part is over before the database work begins.
  const sealed = await seal(app, messages);
  const { data } = await app.supabase.auth.getClaims();
  await onServer(async (query) => {
    // The claims tell the database who is calling. With `true` they last only until the
    // transaction ends, so the call below must be in the same one.
    await query(`select set_config('request.jwt.claims', $1, true)`, [
      JSON.stringify(data?.claims),
    ]);
    await query(
      `select public.send_message(
         p_id, p_conversation_id, p_sender_device_id, p_ciphertext, p_message_type)
       from json_to_recordset($1) as message (p_id uuid, p_conversation_id uuid,
         p_sender_device_id uuid, p_ciphertext text, p_message_type text)`,
      [JSON.stringify(sealed)],
    );
  });
}

/**
 * Returns the messages encrypted, as parameters of "send_message". To their readers, messages that
 * are never sent look like expired ones.
 */
export async function seal(app: App, messages: Written[]) {
  const { userId, deviceId } = app.requireSession();
  // Recipients are looked up once per chat and then reused. A device that joins a chat during the
  // loop is therefore left out of its later messages.
  const recipients = new Map<string, Parameters<App['cryptoManager']['encryptMessage']>[3]>();
  const sealed = [];
  for (const { chat, payload } of messages) {
    const devices =
      recipients.get(chat) ?? (await app.keyDirectory.getConversationRecipients(chat));
    recipients.set(chat, devices);
    // The id is chosen here because it goes into the encryption and is also stored as `p_id`. Both
    // must be the same id.
    const context = { conversationId: chat, messageId: randomUUID(), senderDeviceId: deviceId };
    const text = JSON.stringify(payload);
    sealed.push({
      p_id: context.messageId,
      p_conversation_id: chat,
      p_sender_device_id: deviceId,
      p_ciphertext: await app.cryptoManager.encryptMessage(userId, text, context, devices),
      p_message_type: app.serverTypeFor(payload),
    });
  }
  return sealed;
}
