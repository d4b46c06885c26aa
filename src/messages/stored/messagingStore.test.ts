/*
 * Runs `messagingStore` against a real database that each test opens and closes for itself. The
 * first test sends the same queries through the full-text index and then without it, and expects
 * equal results. The second checks which messages surround a given time.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { after, messageWith } from '../message.fixture';
import { messagingStore } from './messagingStore';

const inAnHour = new Date(Date.now() + 3_600_000).toISOString();

/**
 * Ids follow the order of the arguments, from '0' on, and `changes` comes last so that a test can
 * override any field. The random name keeps the tests' data apart.
 */
function openAccount(...messages: Partial<MessageRecord>[]) {
  databaseService.open(`searching-${crypto.randomUUID()}`);
  onTestFinished(() => databaseService.close());
  return databaseService.saveMessages(
    messages.map((changes, i) => messageWith({ id: `${i}`, createdAt: after(i), ...changes })),
  );
}

const found = async (query: string, conversationId?: string) =>
  (await messagingStore.search(query, { conversationId })).map(({ id }) => id);

test('a search finds visible messages, newest first, also without a full-text index', async () => {
  await openAccount(
    { content: 'At the station, 100%, चोप\u095cा' },
    { content: 'Which STATION?', expiresAt: inAnHour, conversationId: 'other' },
    { content: 'station', expiresAt: after(0) },
    { content: 'station', deletedAt: after(0) },
    { content: 'station', revokedAt: after(0) },
    { content: 'station', messageType: 'unavailable' },
    { content: 'station', conversationId: 'a group that was left' },
  );
  // The group that was left gets no row here, so its message must not be found.
  await databaseService.saveConversations(
    ['chat', 'other'].map((id) => ({ id, updatedAt: after(0) }) as ConversationRecord),
  );
  const results = async () => [
    await found('Station'),
    await found('station', 'chat'),
    await found('sta, the'),
    await found('100%'),
    await found('चोप\u0921\u093cा'),
    await found('s'),
    await found('%%'),
  ];
  // Only messages '0' and '1' are visible. 'sta, the' needs both word beginnings, which '1' lacks,
  // and the letter written as one or as two code points must match alike.
  const expected = [['1', '0'], ['0'], ['0'], ['0'], ['0'], [], []];
  expect(await results()).toEqual(expected);

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  // Without this table the full-text query throws, which makes `search` fall back to LIKE.
  await databaseService.withConnection((database) => database.execute('DROP TABLE messages_fts'));
  expect(await results()).toEqual(expected);
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('using LIKE'), expect.any(String));
});

test('jumping to a message loads messages before and after it', async () => {
  await openAccount(...Array.from({ length: 30 }, () => ({})));
  // Of the ids '0' to '29', three lie before the time of '25', and the two from there on include
  // '25' itself.
  const { messages } = await messagingStore.getMessagesAround('chat', after(25), 3, 2);
  expect(messages.map(({ id }) => id)).toEqual(['22', '23', '24', '25', '26']);
});
