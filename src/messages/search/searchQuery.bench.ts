/*
 * Measures the app's message search against a bare full-text query on the same data. It signs in
 * to the demo account, fills the database with messages and their chats, and then passes both
 * searches to the comparison.
 */
import { useAuthStore } from '@/core/auth/authStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import { type BenchRow, compare } from '../../../test/bench';
import { after, messageWith } from '../message.fixture';
import { messagingStore } from '../stored/messagingStore';

const COUNT = 100_000;
const WORDS = 'we are late the train stands still before the bridge नमस्ते कल मिलते हैं'.split(' ');

export async function bench(): Promise<BenchRow[]> {
  useAuthStore.getState().loginAsDemo();
  // Every hundredth message contains 'platform', which makes 1000 matches. As 100 is a multiple of
  // 20, they are all in 'chat 0'.
  await databaseService.saveMessages(
    Array.from({ length: COUNT }, (_, i) =>
      messageWith({
        id: `${i}`,
        conversationId: `chat ${i % 20}`,
        createdAt: after(i * 1000),
        content: [...WORDS.slice(i % 7, (i % 7) + 7), i % 100 === 0 && 'platform'].join(' '),
      }),
    ),
  );
  await databaseService.saveConversations(
    Array.from(
      { length: 20 },
      (_, i) => ({ id: `chat ${i}`, updatedAt: after(0) }) as ConversationRecord,
    ),
  );
  // The baseline: a prefix match joined to its messages, sorted by time, which returns the newest
  // 100 of the matches.
  const findBare = () =>
    databaseService.withConnection((database) =>
      database.all(
        `SELECT m.* FROM messages_fts JOIN messages m ON m.rowid = messages_fts.rowid
        WHERE messages_fts MATCH '"platform"*' ORDER BY m.created_at DESC LIMIT 100`,
      ),
    );
  return [
    await compare(`find a word among ${COUNT.toLocaleString('en')} messages`, 2, findBare, () =>
      messagingStore.search('platform'),
    ),
  ];
}
