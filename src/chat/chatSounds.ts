import { requireSession } from '@/core/auth/session';
import { supabase } from '@/core/backend';
import { tx } from '@/i18n/phrases';
import {
  deleteChannel,
  listChannels,
  openChannelSettings,
  setChannel,
} from '@/platform/system/notifications';

/**
 * People choose sounds in the system's settings, for each notification channel. A chat with its own
 * sound has its own channel, which is also stored on the server.
 */

export { hasChannels as customSoundsSupported } from '@/platform/system/notifications';

export const MESSAGES_CHANNEL = 'messages';
const PREFIX = 'chat_';
const MAX_NAME_LENGTH = 40;

export const chatChannelId = (conversationId: string): string => PREFIX + conversationId;

export const openMessageSoundSettings = (): Promise<void> => openChannelSettings(MESSAGES_CHANNEL);

export const hasChatSound = async (conversationId: string): Promise<boolean> =>
  (await chatsWithSound().catch((): string[] => [])).includes(conversationId);

export async function enableChatSound(conversationId: string, title: string): Promise<void> {
  const row = rowOf(conversationId);
  const id = chatChannelId(conversationId);
  const isNew = !(await hasChatSound(conversationId));
  await setChannel({
    id,
    name: [...title].slice(0, MAX_NAME_LENGTH).join('') || tx('Chat'),
    description: tx('Messages from this chat. Never includes message content.'),
  });
  try {
    await supabase.from('push_chat_channels').upsert(row).throwOnError();
  } catch (error) {
    // Delete only a new channel. An existing one is still in use, with the sound that the person
    // chose.
    if (isNew) await deleteChannel(id).catch(() => {});
    throw error;
  }
  await openChannelSettings(id);
}

export async function disableChatSound(conversationId: string): Promise<void> {
  await supabase.from('push_chat_channels').delete().match(rowOf(conversationId)).throwOnError();
  // Without its row on the server, the channel is no longer used.
  await deleteChannel(chatChannelId(conversationId)).catch(() => {});
}

/** Deletes the channels of all chats, because their names show whom the person chats with. */
export async function deleteChatChannels(): Promise<void> {
  for (const id of await chatsWithSound()) await deleteChannel(chatChannelId(id));
}

/**
 * Chats whose channel was deleted on the phone use the common sound again. Otherwise Android may
 * not show their pushes.
 */
export async function forgetDeletedChatChannels(deviceId: string): Promise<void> {
  const { data } = await supabase
    .from('push_chat_channels')
    .select('conversation_id')
    .eq('device_id', deviceId)
    .throwOnError();
  // List the channels after the rows. A sound that is chosen during the request has its channel
  // before its row, so a row without a channel is always an old one.
  const kept = await chatsWithSound();
  for (const { conversation_id } of data)
    if (!kept.includes(conversation_id)) await disableChatSound(conversation_id);
}

const chatsWithSound = async (): Promise<string[]> =>
  (await listChannels()).filter((id) => id.startsWith(PREFIX)).map((id) => id.slice(PREFIX.length));

const rowOf = (conversationId: string) => ({
  device_id: requireSession().deviceId,
  conversation_id: conversationId,
});
