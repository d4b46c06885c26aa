import { type BenchRow, compare } from '../../../test/bench';
import { DatabaseService } from './databaseService';
import type { MessageRecord } from './messageRecord';

const WORDS =
  'we are late the train stands still before the bridge नमस्ते कल मिलते हैं see you at nine then'.split(
    ' ',
  );

/** Measures work that must not take longer with a hundred times as many messages. */
export async function bench(): Promise<BenchRow[]> {
  for (const [account, count] of [
    ['few', 1000],
    ['many', 100_000],
  ] as const) {
    const service = openService(account);
    await service.saveMessages(messages(count, account));
    await service.close();
  }

  const open = async (account: string) => {
    const service = openService(account);
    await service.db();
    await service.close();
  };
  const [few, many] = [openService('few'), openService('many')];
  const showChats = async (service: DatabaseService) => {
    await service.getLastMessages();
    await service.getMessages('chat 1');
  };
  const chats = await compare(
    'last message of 20 chats and a page of one, 100,000 messages to 1000',
    1.5,
    () => showChats(few),
    () => showChats(many),
  );
  await Promise.all([few.close(), many.close()]);
  const opening = await compare(
    'open the database, 100,000 messages to 1000',
    1.2,
    () => open('few'),
    () => open('many'),
    100,
  );
  return [opening, chats];
}

function openService(account: string): DatabaseService {
  const service = new DatabaseService();
  service.open(account);
  return service;
}

const messages = (count: number, prefix: string): MessageRecord[] =>
  Array.from({ length: count }, (_, i) => message(`${prefix} ${i}`, i));

const message = (id: string, i: number): MessageRecord => ({
  id,
  conversationId: `chat ${i % 20}`,
  senderDeviceId: 'phone',
  senderUserId: 'bela',
  senderName: 'Bela',
  content: Array.from({ length: 10 }, (_, n) => WORDS[(i * (n + 3)) % WORDS.length]).join(' '),
  messageType: 'text',
  replyToMessageId: null,
  replyPreview: null,
  reactions: [],
  status: 'delivered',
  isOwn: false,
  createdAt: new Date(1_800_000_000_000 + i * 1000).toISOString(),
  expiresAt: null,
  deletedAt: null,
  editedAt: null,
  revokedAt: null,
});
