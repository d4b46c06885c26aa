import { router } from 'expo-router';

/** Opens a message in its chat; the words that led to it are marked there. */
export const openMessage = (conversationId: string, messageId: string, query?: string): void =>
  router.navigate({
    pathname: '/chat/[id]',
    params: { id: conversationId, messageId, ...(query && { q: query }) },
  });
