import { currentSession } from '@/core/auth/session';
import type { PollCard } from '@/core/storage/messageExt';
import type { MessageRecord } from '@/core/storage/messageRecord';
import type { PollTally } from '@/messages/cards/poll';
import { pollResultText } from '@/messages/cards/pollResultText';
import { readJson } from '@/messages/format/untrusted';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { keyValueStore } from '@/platform/storage/keyValueStore';

const MAX_POSTED = 500;

/** Ids of the polls, the oldest first, by the key under which each account keeps them. */
const postedByKey = new Map<string, Promise<Set<string>>>();

/** Tells the chat how an own poll has ended. Never fails; what could not be sent is tried again. */
export async function postPollResultOnce(
  { id, conversationId }: MessageRecord,
  poll: PollCard,
  tally: PollTally,
): Promise<void> {
  const session = currentSession();
  if (!session) return;
  const key = `halu-poll-results-posted.${session.userId}`;
  const reading = postedByKey.get(key) ?? readPosted(key);
  postedByKey.set(key, reading);
  const posted = await reading;
  if (posted.has(id)) return;
  posted.add(id);
  try {
    const payload = { t: 'text', body: pollResultText(poll, tally) } as const;
    const { status } = await useMessagesStore.getState().send(conversationId, payload);
    if (status === 'failed') posted.delete(id);
    else await keyValueStore.setItem(key, JSON.stringify([...posted].slice(-MAX_POSTED)));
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
