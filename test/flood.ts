import { randomUUID } from 'node:crypto';
import type { MessagePayload } from '@/messages/format/payload';
import type { App } from './device.ts';
import { onServer } from './sharedDatabase.ts';

export interface Written {
  chat: string;
  payload: MessagePayload;
}

export const texts = (count: number, chatOf: (n: number) => string): Written[] =>
  Array.from({ length: count }, (_, n) => ({
    chat: chatOf(n),
    payload: { t: 'text', body: `message ${n}` },
  }));

/** Sends thousands in seconds: encrypted as the app does it, and inserted all at once. */
export async function flood(app: App, messages: Written[]): Promise<void> {
  const rows = await seal(app, messages);
  const { data } = await app.supabase.auth.getClaims();
  await onServer(async (query) => {
    await query(`select set_config('request.jwt.claims', $1, true)`, [
      JSON.stringify(data?.claims),
    ]);
    await query(
      `insert into public.messages
         (id, conversation_id, sender_device_id, sender_user_id, ciphertext, message_type)
       select id, conversation_id, sender_device_id, sender_user_id, ciphertext, message_type
       from json_populate_recordset(null::public.messages, $1)`,
      [JSON.stringify(rows)],
    );
  });
}

/** Their rows. Those that are never inserted are to their readers like expired ones. */
export async function seal(app: App, messages: Written[]) {
  const { userId, deviceId } = app.requireSession();
  const recipients = new Map<string, Parameters<App['cryptoManager']['encryptMessage']>[3]>();
  const rows = [];
  for (const { chat, payload } of messages) {
    const devices =
      recipients.get(chat) ?? (await app.keyDirectory.getConversationRecipients(chat));
    recipients.set(chat, devices);
    const context = { conversationId: chat, messageId: randomUUID(), senderDeviceId: deviceId };
    const text = JSON.stringify(payload);
    rows.push({
      id: context.messageId,
      conversation_id: chat,
      sender_device_id: deviceId,
      sender_user_id: userId,
      ciphertext: await app.cryptoManager.encryptMessage(userId, text, context, devices),
      message_type: app.serverTypeFor(payload),
    });
  }
  return rows;
}
