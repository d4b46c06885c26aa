import { currentSession } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { tallyPoll } from '@/messages/cards/poll';
import { pollResultText } from '@/messages/cards/pollResultText';
import { isUnsent } from '@/messages/format/messageFlags';
import { messageRepository } from '@/messages/messageRepository';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { readSyncState } from '@/messages/stored/syncState';

/** Ids of the polls whose result was posted since the app started, or is being posted. */
const posted = new Set<string>();

/**
 * Posts the result of an ended poll to its chat. Only the device that sent the poll does this,
 * because the person's other devices can't know whether it was done. Never fails. A result that
 * could not be sent stays in the chat and is retried there. Posting it again from here would add
 * another one each time the poll is shown.
 */
export async function postPollResultOnce(message: MessageRecord): Promise<void> {
  const { id, conversationId, senderDeviceId } = message;
  const session = currentSession();
  if (session?.deviceId !== senderDeviceId || session.isDemo || isUnsent(message)) return;
  if (posted.has(id)) return;
  posted.add(id);
  try {
    const mark = `poll_result:${id}`;
    if (await databaseService.withConnection((database) => readSyncState(database, mark))) return;
    // This device may have been offline when the last votes arrived.
    await messageRepository.syncLatest(session, [conversationId]);
    const ext = (await databaseService.getMessage(id))?.ext;
    if (ext?.t !== 'poll') return;
    const body = pollResultText(ext.poll, tallyPoll(ext.poll, ext.votes));
    await useMessagesStore.getState().send(conversationId, { t: 'text', body }, { mark });
  } catch (error) {
    posted.delete(id);
    console.warn('[polls] result not posted:', (error as Error).message);
  }
}
