import { router } from 'expo-router';
import { onSignedOut } from '@/core/auth/signOutSteps';

/**
 * The search that led to a message, by the message's id. It is not part of the address, because
 * browsers and web hosts store addresses.
 */
const searches = new Map<string, string>();
onSignedOut(() => searches.clear());

/** Opens a message in its chat, where the searched words are highlighted. */
export function openMessage(conversationId: string, messageId: string, query = ''): void {
  searches.set(messageId, query);
  router.navigate({ pathname: '/chat/[id]', params: { id: conversationId, messageId } });
}

export const searchFor = (messageId = ''): string | undefined => searches.get(messageId);
