import { copyFileSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { noticeServerTime } from '@/core/serverClock';
import { openDatabase } from '@/platform/storage/database';
import type { ConversationRecord } from './conversationRecord';
import { DatabaseService } from './databaseService';
import { getDeviceKeys, saveDeviceKeys } from './deviceKey';
import type { MessageRecord } from './messageRecord';

let accounts = 0;

function newAccount() {
  const service = new DatabaseService();
  const userId = `user-${++accounts}`;
  service.open(userId);
  onTestFinished(() => service.close());
  return { service, userId };
}

const message = (id: string, changes: Partial<MessageRecord> = {}): MessageRecord => ({
  id,
  conversationId: 'chat',
  senderDeviceId: 'phone',
  senderUserId: 'bela',
  content: `text of ${id}`,
  messageType: 'text',
  replyToMessageId: null,
  replyPreview: null,
  reactions: [],
  status: 'delivered',
  isOwn: false,
  createdAt: `2026-01-01T00:00:${id.padStart(2, '0')}.000Z`,
  expiresAt: null,
  deletedAt: null,
  editedAt: null,
  revokedAt: null,
  ...changes,
});

const inAnHour = new Date(Date.now() + 3_600_000).toISOString();
const anHourAgo = new Date(Date.now() - 3_600_000).toISOString();
const ids = (messages: Iterable<MessageRecord>) => [...messages].map(({ id }) => id);

const found = async (service: DatabaseService, query: string) =>
  service.withConnection(async (database) => {
    const rows = await database.all<{ id: string }>(
      `SELECT m.id FROM messages_fts JOIN messages m ON m.rowid = messages_fts.rowid
      WHERE messages_fts MATCH ? ORDER BY m.id`,
      [`"${query.normalize('NFC').toLowerCase()}"*`],
    );
    return rows.map(({ id }) => id);
  });

test('a message is read as it was saved, and keeps its star when it is saved again', async () => {
  const { service } = newAccount();
  const full = message('1', {
    senderName: 'Bela',
    messageType: 'image',
    media: {
      mediaId: 'm',
      objectId: 'o',
      key: 'k',
      nonce: 'n',
      hash: 'h',
      mimeType: 'image/png',
      size: 7,
      localUri: 'file:///a.png',
      playedAt: anHourAgo,
    },
    ext: { t: 'sticker', emoji: '🙂' },
    replyToMessageId: 'r',
    replyPreview: 'preview',
    reactions: [{ userId: 'asha', emoji: '👍' }],
    isOwn: true,
    expiresAt: inAnHour,
    editedAt: anHourAgo,
    revokedAt: anHourAgo,
    forwardCount: 2,
  });
  await service.saveMessage(full);
  expect(await service.getMessage('1')).toEqual(full);

  await service.withConnection((database) =>
    database.run(
      `INSERT INTO message_stars (message_id, conversation_id, starred, updated_at)
      VALUES ('1', 'chat', 1, '')`,
    ),
  );
  await service.saveMessages([message('1'), message('2')]);
  expect(await service.getMessage('1')).toEqual({ ...message('1'), starred: true });
});

test('pages show the newest messages, oldest first, without deleted and expired ones', async () => {
  const { service } = newAccount();
  const all = Array.from({ length: 12 }, (_, i) => message(`${10 + i}`));
  await service.saveMessages([
    ...all,
    message('30', { expiresAt: anHourAgo }),
    message('31', { deletedAt: anHourAgo }),
    message('32', { conversationId: 'other' }),
  ]);
  expect(ids(await service.getMessages('chat', 5))).toEqual(['17', '18', '19', '20', '21']);
  expect(ids(await service.getMessages('chat', 5, all[7]?.createdAt))).toEqual([
    '12',
    '13',
    '14',
    '15',
    '16',
  ]);
});

test('last messages and unread counts leave out expired and deleted messages', async () => {
  const { service } = newAccount();
  await service.saveMessages([
    message('1'),
    message('2', { isOwn: true }),
    message('3', { expiresAt: inAnHour }),
    message('4', { expiresAt: anHourAgo }),
    message('5', { deletedAt: anHourAgo }),
    message('6', { conversationId: 'gone', expiresAt: anHourAgo }),
    message('7', { conversationId: 'zebra' }),
    message('8', { conversationId: 'zebra', revokedAt: anHourAgo }),
    message('9', { conversationId: 'zebra', messageType: 'system' }),
  ]);
  const last = await service.getLastMessages();
  expect([...(last?.keys() ?? [])]).toEqual(['chat', 'zebra']);
  expect(ids(last?.values() ?? [])).toEqual(['3', '9']);
  expect(await service.getUnreadCounts()).toEqual(
    new Map([
      ['chat', 2],
      ['zebra', 1],
    ]),
  );
  expect(await service.markConversationRead('chat')).toBe(message('5').createdAt);
  expect(await service.getUnreadCounts()).toEqual(new Map([['zebra', 1]]));
});

test('purging an expired message removes its text and its edits from the file', async () => {
  const { service, userId } = newAccount();
  noticeServerTime(Date.now());
  await service.saveMessages([
    message('1', { content: 'hello', expiresAt: inAnHour }),
    message('2', { content: 'secretword', expiresAt: anHourAgo }),
  ]);
  await service.withConnection((database) =>
    database.runMany(
      `INSERT INTO message_edits
        (id, target_id, conversation_id, sender_user_id, new_text, edited_at)
      VALUES (?, ?, 'chat', 'bela', ?, '')`,
      [
        ['edit 1', '1', 'hello'],
        ['edit 2', '2', 'secretword'],
      ],
    ),
  );
  expect(await service.purgeExpired()).toBe(1);
  expect(await service.getNextExpiry()).toBe(inAnHour);
  expect(await found(service, 'secretword')).toEqual([]);
  expect(
    await service.withConnection((database) => database.all('SELECT id FROM message_edits')),
  ).toEqual([{ id: 'edit 1' }]);

  await service.close();
  expect(readFileSync(path.join(thisDevice.folder, `halu_${userId}.db`)).includes('secret')).toBe(
    false,
  );
});

test.each([
  ['hel', 'Hello world'],
  ['WORLD', 'Hello world'],
  ['cafe', 'Café'],
  ['नम', 'नमस्ते दुनिया'],
  ['नमस्ते', 'नमस्ते दुनिया'],
  ['দুনি', 'হ্যালো দুনিয়া'],
  ['வண', 'வணக்கம்'],
  ['తె', 'తెలుగు'],
  // The same letter, written as one character and as two.
  ['হয\u09bc', 'হ\u09df'],
  ['হ\u09df', 'হয\u09bc'],
  ['ज\u093c', '\u095bरूर'],
  ['ਸ\u0a3c', '\u0a36ੇਰ'],
  ['ಹ\u0ccb', 'ಹ\u0cc6\u0cc2\u0cd5ಗು'],
])('searching for %s finds "%s"', async (query, content) => {
  const { service } = newAccount();
  await service.saveMessages([message('1', { content }), message('2', { content: 'x' })]);
  expect(await found(service, query)).toEqual(['1']);
});

test('a vowel sign does not end a word, and only beginnings of words are found', async () => {
  const { service } = newAccount();
  await service.saveMessage(message('1', { content: 'हिन्दी नमस्ते' }));
  for (const part of ['न्दी', 'स्ते', 'दी']) expect(await found(service, part)).toEqual([]);
});

test('the search index is updated with every change of a message', async () => {
  const { service } = newAccount();
  const run = (sql: string) => service.withConnection((database) => database.run(sql));
  await service.saveMessages([
    message('1', { content: 'apple' }),
    message('2', { content: 'axe' }),
  ]);

  await service.saveMessage(message('1', { content: 'banana' }));
  expect([await found(service, 'apple'), await found(service, 'banana')]).toEqual([[], ['1']]);

  const columns =
    'id, conversation_id, sender_device_id, sender_user_id, message_type, status, created_at';
  await run(
    `INSERT OR REPLACE INTO messages (${columns}, content) SELECT ${columns}, 'cherry' FROM messages`,
  );
  expect([await found(service, 'banana'), await found(service, 'cherry')]).toEqual([
    [],
    ['1', '2'],
  ]);

  await service.markMessageDeleted('1');
  expect(await found(service, 'cherry')).toEqual(['2']);
  await service.clearConversation('chat');
  expect(await found(service, 'cherry')).toEqual([]);
});

test('a database without the later columns and the search index keeps its messages', async () => {
  const { service, userId } = newAccount();
  await service.saveMessage(message('1', { content: 'old text' }));
  await service.withConnection((database) =>
    database.execute(`
      DROP TABLE messages_fts;
      DROP TRIGGER messages_fts_insert;
      DROP TRIGGER messages_fts_delete;
      DROP TRIGGER messages_fts_update;
      DROP TABLE message_edits;
      ALTER TABLE messages DROP COLUMN ext_json;
      ALTER TABLE messages DROP COLUMN forward_count;
    `),
  );
  void service.close();
  service.open(userId);
  expect(await service.getMessage('1')).toEqual(message('1', { content: 'old text' }));
  expect(await found(service, 'old')).toEqual(['1']);
});

test('a device keeps the first key that was seen, and stays revoked', async () => {
  const { service } = newAccount();
  const key = { deviceId: 'tablet', userId: 'bela', publicKey: 'first', revokedAt: null };
  const database = await service.db();
  await saveDeviceKeys(database, [key]);
  await saveDeviceKeys(database, [{ ...key, userId: 'eve', publicKey: 'new', revokedAt: '2026' }]);
  await saveDeviceKeys(database, [key, { ...key, deviceId: 'phone' }]);
  expect(await getDeviceKeys(database, ['tablet', 'unknown'])).toEqual(
    new Map([['tablet', { ...key, revokedAt: '2026' }]]),
  );
});

test('a list of conversations that cannot be stored leaves the cache as it was', async () => {
  const { service } = newAccount();
  const conversation = (id: string, updatedAt: string): ConversationRecord => ({
    id,
    conversationType: 'group',
    groupName: id,
    members: [],
    unreadCount: 0,
    createdAt: '2026',
    updatedAt,
    pinnedAt: null,
    archivedAt: null,
  });
  const [older, newer] = [conversation('a', '2026-01'), conversation('b', '2026-02')];
  const lastMessage = {
    content: 'hello',
    preview: 'hello',
    messageType: 'text',
    createdAt: '2026',
    isOwn: false,
  } as const;
  await service.saveConversations([{ ...older, unreadCount: 3, lastMessage }, newer]);

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  await service.saveConversations([older, older]);
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    '[DatabaseService] saveConversations failed:',
    expect.any(Error),
  );
  expect(await service.getCachedConversations()).toEqual([newer, older]);
});

test('live media ids exclude deleted messages and invalid data', async () => {
  const { service } = newAccount();
  await service.withConnection((database) =>
    database.runMany(
      `INSERT INTO messages (id, conversation_id, sender_device_id, sender_user_id, message_type,
        status, created_at, deleted_at, media_json) VALUES (?, '', '', '', '', '', '', ?, ?)`,
      [
        ['1', null, '{"mediaId":"kept"}'],
        ['2', '2026', '{"mediaId":"deleted"}'],
        ['3', null, '{"mediaId":5}'],
        ['4', null, 'no json'],
      ],
    ),
  );
  expect(await service.getLiveMediaIds()).toEqual(new Set(['kept']));
});

test('a closed database returns what an empty one would, and logs a warning', async () => {
  const { service } = newAccount();
  await service.close();
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());

  expect(await service.getMessages('chat')).toEqual([]);
  expect(await service.getLiveMediaIds()).toBeNull();
  expect(warn.mock.calls).toEqual(
    ['getMessages', 'getLiveMediaIds'].map((operation) => [
      `[DatabaseService] ${operation} failed:`,
      new Error('[DatabaseService] not opened'),
    ]),
  );
  await expect(service.clearAllData()).rejects.toThrow('not opened');
});

test('each account has its own messages', async () => {
  const { service, userId } = newAccount();
  service.open(userId);
  await service.saveMessage(message('1'));
  service.open(`${userId}-other`);
  expect(await service.getMessage('1')).toBeNull();
  service.open(userId);
  expect(await service.getMessage('1')).toEqual(message('1'));
});

test('a database that could not be opened is opened at the next sign-in', async () => {
  const userId = `user-${++accounts}`;
  const inTheWay = await openDatabase(`halu_${userId}.db`);
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const service = new DatabaseService();
  service.open(userId);
  expect(await service.getMessage('1')).toBeNull();
  expect(service.isOpen).toBe(false);

  await inTheWay.close();
  service.open(userId);
  await service.saveMessage(message('1'));
  expect(await service.getMessage('1')).toEqual(message('1'));
  await service.close();
});

test('a text is removed from the log at the next start if the app was killed before', async () => {
  const { service, userId } = newAccount();
  await service.emptyLog();
  await service.saveMessage(message('1', { content: 'secretword' }));
  await service.withConnection((database) => database.run('DELETE FROM messages'));
  // Copy the files as they are after the app was killed, because closing the database would empty
  // the log.
  const fileOf = (account: string, ending: string) =>
    path.join(thisDevice.folder, `halu_${account}.db${ending}`);
  for (const ending of ['', '-wal'])
    copyFileSync(fileOf(userId, ending), fileOf(`${userId}-later`, ending));
  const hasText = () => readFileSync(fileOf(`${userId}-later`, '-wal')).includes('secretword');
  expect(hasText()).toBe(true);
  const later = new DatabaseService();
  onTestFinished(() => later.close());
  later.open(`${userId}-later`);
  await expect.poll(hasText).toBe(false);
});

test('erasing all data leaves no text in the files, and the database still works', async () => {
  const { service, userId } = newAccount();
  await service.saveMessages([message('1', { content: 'secretword' })]);
  await service.withConnection((database) =>
    database.execute("CREATE TABLE of_somebody_else AS SELECT 'secretword' AS value"),
  );
  await service.clearAllData();
  for (const file of [`halu_${userId}.db`, `halu_${userId}.db-wal`])
    expect(readFileSync(path.join(thisDevice.folder, file)).includes('secretword')).toBe(false);

  await service.saveMessage(message('2'));
  expect(await found(service, 'text')).toEqual(['2']);
});
