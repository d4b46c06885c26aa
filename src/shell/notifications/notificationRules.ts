import type { Href } from 'expo-router';
import { isUuid } from '@/core/uuid';

interface Foreground {
  isOnScreen(conversationId: string): boolean;
  isMuted(conversationId: string): boolean;
}

/**
 * Returns the screen that a notification opens. Uses only an id from its data, because anybody who
 * knows a phone's push token can send any data.
 */
export function routeForNotification(data: unknown): Href | null {
  const { type, conversationId, callId, channelId }: Record<string, unknown> = Object(data);
  if (type === 'message' && isUuid(conversationId))
    return { pathname: '/chat/[id]', params: { id: conversationId } };
  if (type === 'call' && isUuid(callId)) return { pathname: '/call/[id]', params: { id: callId } };
  if (type === 'channel_post' && isUuid(channelId))
    return { pathname: '/channels/[id]', params: { id: channelId } };
  return null;
}

export function shouldPresentInForeground(data: unknown, foreground: Foreground): boolean {
  const { type, conversationId }: Record<string, unknown> = Object(data);
  if (type === 'message' && typeof conversationId === 'string')
    return !foreground.isOnScreen(conversationId) && !foreground.isMuted(conversationId);
  // Calls have their own screen.
  return type !== 'call' && type !== 'call_over';
}
