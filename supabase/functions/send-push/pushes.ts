import type { asServer } from '../_shared/backend.ts';
import type { Push } from './pushService.ts';

type Server = ReturnType<typeof asServer>;

export type News =
  | { type: 'message'; message_id: string }
  | { type: 'post'; post_id: string }
  | { type: 'call'; call_id: string }
  | { type: 'call_over'; call_id: string; user_id?: string };

/** How long a phone rings. A push that arrives later is for a call that is over. */
const CALL_TTL_SECONDS = 45;

/** The pushes for each phone. The push service can read them, so they never contain any content. */
export function pushesFor(news: News, server: Server): Promise<Push[]> {
  switch (news.type) {
    case 'message':
      return forMessage(news.message_id, server);
    case 'post':
      return forPost(news.post_id, server);
    case 'call':
      return forCall(news.call_id, server);
    case 'call_over':
      return forCallOver(news.call_id, news.user_id ?? null, server);
  }
}

async function forMessage(id: string, server: Server): Promise<Push[]> {
  const { data } = await server.rpc('message_pushes', { p_message_id: id }).throwOnError();
  return data.map(({ token, conversation_id, sender_name, has_own_channel }) => ({
    to: token,
    title: sender_name ?? 'Halu',
    body: 'New message',
    channelId: has_own_channel ? `chat_${conversation_id}` : 'messages',
    tag: conversation_id,
    data: { type: 'message', conversationId: conversation_id },
  }));
}

/** Pushes to the next followers of the channel. `handler.ts` then requests the ones after them. */
async function forPost(id: string, server: Server): Promise<Push[]> {
  const { data: channel } = await server.rpc('take_post_pushes', { p_post_id: id }).throwOnError();
  if (!channel) return [];
  const data = { type: 'channel_post', channelId: channel.channel_id };
  return channel.phones.map(({ token, shows_names }) => ({
    to: token,
    title: shows_names ? channel.name : 'Halu',
    body: 'New post',
    channelId: 'messages',
    tag: channel.channel_id,
    data,
  }));
}

/**
 * Data only, because Android would show a push with a title or a channel itself, without buttons.
 */
async function forCall(callId: string, server: Server): Promise<Push[]> {
  const { data } = await server.rpc('claim_call_pushes', { p_call_id: callId }).throwOnError();
  return data.map(({ token, call_type, caller_name }) => ({
    to: token,
    contentAvailable: true,
    ttl: CALL_TTL_SECONDS,
    data: { type: 'call', callId, callType: call_type, callerName: caller_name ?? undefined },
  }));
}

/**
 * Ends the ringing. Without a `ttl`, the push waits for a phone that is offline, because the
 * notification of the call stays there until the push arrives.
 */
async function forCallOver(callId: string, userId: string | null, server: Server): Promise<Push[]> {
  const { data } = await server
    .rpc('call_over_tokens', { p_call_id: callId, p_user_id: userId })
    .throwOnError();
  return data.map((to) => ({ to, contentAvailable: true, data: { type: 'call_over', callId } }));
}
