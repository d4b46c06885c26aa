import type { PollCard } from '@/core/storage/messageExt';
import type { MessageRecord } from '@/core/storage/messageRecord';
import type { PollTally } from '@/messages/cards/poll';
import { pollResultText } from '@/messages/cards/pollResultText';
import { readJson } from '@/messages/format/untrusted';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { loadOnce } from '@/platform/loadOnce';
import { keyValueStore } from '@/platform/storage/keyValueStore';

const POSTED = 'halu-poll-results-posted';
const MAX_POSTED = 500;

/** Tells the chat how an own poll has ended. Never fails; what could not be sent is tried again. */
export async function postPollResultOnce(
  { id, conversationId }: MessageRecord,
  poll: PollCard,
  tally: PollTally,
): Promise<void> {
  const posted = await readPosted();
  if (posted.has(id)) return;
  posted.add(id);
  try {
    const payload = { t: 'text', body: pollResultText(poll, tally) } as const;
    const { status } = await useMessagesStore.getState().send(conversationId, payload);
    if (status === 'failed') posted.delete(id);
    else await keyValueStore.setItem(POSTED, JSON.stringify([...posted].slice(-MAX_POSTED)));
  } catch (error) {
    posted.delete(id);
    console.warn('[polls] result not posted:', (error as Error).message);
  }
}

/** Ids of the polls, the oldest first. */
const readPosted = loadOnce(async () => {
  const stored = readJson((await keyValueStore.getItem(POSTED).catch(() => null)) ?? '[]');
  const ids = Array.isArray(stored) ? stored : [];
  return new Set(ids.filter((id): id is string => typeof id === 'string'));
});
