import { requireSession } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import { MAX_RESEND_IDS } from './format/payload';
import { messageRepository } from './messageRepository';

/**
 * Asks the senders for messages that could not be read here, of one conversation or of all. Gives
 * their number.
 */
export async function requestResends(conversationId?: string): Promise<number> {
  const session = requireSession();
  if (session.isDemo) return 0;
  const unread = await databaseService.getUnavailableMessages(conversationId);
  const idsByConversation = new Map<string, string[]>();
  for (const { id, conversationId } of unread)
    idsByConversation.set(conversationId, [...(idsByConversation.get(conversationId) ?? []), id]);

  for (const [conversationId, ids] of idsByConversation)
    for (let start = 0; start < ids.length; start += MAX_RESEND_IDS)
      await messageRepository.sendControl(session, conversationId, {
        t: 'resend_req',
        ids: ids.slice(start, start + MAX_RESEND_IDS),
      });
  return unread.length;
}
