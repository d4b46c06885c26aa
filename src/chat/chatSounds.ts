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
 * Sounds are chosen in the system's settings, for each notification channel. A chat with a sound of
 * its own has a channel of its own, of which the server has to know.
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
    // One that was there before is still in use, with the sound that the person has chosen.
    if (isNew) await deleteChannel(id).catch(() => {});
    throw error;
  }
  await openChannelSettings(id);
}

export async function disableChatSound(conversationId: string): Promise<void> {
  await supabase.from('push_chat_channels').delete().match(rowOf(conversationId)).throwOnError();
  // Without its row, the channel has no effect any more.
  await deleteChannel(chatChannelId(conversationId)).catch(() => {});
}

/** Their names tell whom the person chats with. */
export async function deleteChatChannels(): Promise<void> {
  for (const id of await chatsWithSound()) await deleteChannel(chatChannelId(id));
}

/** A push for a channel that the phone no longer has may not be shown. */
export async function forgetDeletedChatChannels(deviceId: string): Promise<void> {
  const { data } = await supabase
    .from('push_chat_channels')
    .select('conversation_id')
    .eq('device_id', deviceId)
    .throwOnError();
  // Looked up afterwards: a sound that is chosen meanwhile has its channel before its row.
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
