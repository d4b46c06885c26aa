import { currentSession } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { tallyPoll } from '@/messages/cards/poll';
import { pollResultText } from '@/messages/cards/pollResultText';
import { isUnsent } from '@/messages/format/messageFlags';
import { readJson } from '@/messages/format/untrusted';
import { messageRepository } from '@/messages/messageRepository';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { keyValueStore } from '@/platform/storage/keyValueStore';

const MAX_POSTED = 500;

/** Ids of the polls, the oldest first, by the key under which each account keeps them. */
const postedByKey = new Map<string, Promise<Set<string>>>();

/**
 * Tells the chat how a poll has ended, if it was sent from this device: the person's others cannot
 * know whether that was done. Never fails. A result that stands in the chat as not sent is tried again
 * from there: another one would be added each time the poll comes into sight.
 */
export async function postPollResultOnce(message: MessageRecord): Promise<void> {
  const { id, conversationId, senderDeviceId } = message;
  const session = currentSession();
  if (session?.deviceId !== senderDeviceId || session.isDemo || isUnsent(message)) return;
  const key = `halu-poll-results-posted.${session.userId}`;
  const reading = postedByKey.get(key) ?? readPosted(key);
  postedByKey.set(key, reading);
  const posted = await reading;
  if (posted.has(id)) return;
  posted.add(id);
  try {
    // This device may have been away when the last votes came.
    await messageRepository.syncLatest(session, [conversationId]);
    const ext = (await databaseService.getMessage(id))?.ext;
    if (ext?.t !== 'poll') return;
    const body = pollResultText(ext.poll, tallyPoll(ext.poll, ext.votes));
    await useMessagesStore.getState().send(conversationId, { t: 'text', body });
    await keyValueStore.setItem(key, JSON.stringify([...posted].slice(-MAX_POSTED)));
  } catch (error) {
    posted.delete(id);
    console.warn('[polls] result not posted:', (error as Error).message);
  }
}

async function readPosted(key: string): Promise<Set<string>> {
  const stored = readJson((await keyValueStore.getItem(key).catch(() => null)) ?? '[]');
  const ids = Array.isArray(stored) ? stored : [];
  return new Set(ids.filter((id): id is string => typeof id === 'string'));
}
