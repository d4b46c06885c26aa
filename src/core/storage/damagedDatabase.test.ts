import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, onTestFinished, test, vi } from 'vitest';
import { oldMessages } from '../../../test/history';
import { people } from '../../../test/person';
import { expectWarnings } from '../../../test/warnings';
import { databaseNameOf } from './accountDatabase';
import { hasLostChats } from './damagedDatabase';
import { DatabaseService } from './databaseService';
import { readKnownTimes } from './knownHistory';

const PAGE_BYTES = 4096;
const fileOf = (userId: string, folder = thisDevice.folder) =>
  path.join(folder, databaseNameOf(userId));

function damage(file: string, begin: number, end: number) {
  const bytes = readFileSync(file);
  writeFileSync(file, bytes.fill(0x55, begin, end));
}

const idFor = (what: string) => what.replace(/\W/g, '-');

async function storedTimer(userId: string) {
  const service = new DatabaseService();
  onTestFinished(() => service.close());
  service.open(userId);
  await service.setDisappearingTimer('chat', 60);
  await service.close();
  return service;
}

test.each([
  ['is not a database any more', 0, 100],
  ['is malformed', 100, 9 * PAGE_BYTES],
])('a file that %s is set aside, and a new one is created', async (what, begin, end) => {
  const userId = idFor(what);
  const service = await storedTimer(userId);
  damage(fileOf(userId), begin, end);
  const damaged = readFileSync(fileOf(userId));
  expectWarnings(/\[AccountDatabase\] damaged/);

  service.open(userId);
  expect(await service.getDisappearingTimer('chat')).toBe(0);
  await service.setDisappearingTimer('chat', 30);
  expect(await hasLostChats(userId)).toBe(true);
  expect(readFileSync(`${fileOf(userId)}.damaged`).equals(damaged)).toBe(true);
  await service.close();
  service.open(userId);
  expect(await service.getDisappearingTimer('chat')).toBe(30);
});

test.for([
  { damaged: 'sqlite_autoindex_messages_1', isWhole: true },
  { damaged: 'messages', isWhole: false },
])('only the messages on a damaged page of $damaged are lost', async ({ damaged, isWhole }) => {
  const service = new DatabaseService();
  onTestFinished(() => service.close());
  service.open(damaged);
  await service.saveMessages([
    ...oldMessages('short chat', 100),
    ...oldMessages('long chat', 5000),
  ]);
  await service.withConnection(({ execute }) =>
    execute(`INSERT INTO known_history (conversation_id, since, until)
      SELECT DISTINCT conversation_id, '', '2026' FROM messages;
      INSERT INTO own_backups (place, size) VALUES ('drive', 1);
      INSERT INTO halu_ratchet_kv (ns, k, v, created) VALUES ('session', '', '', 0)`),
  );
  await service.close();
  const tool = new DatabaseSync(fileOf(damaged));
  const leaves = tool
    .prepare("SELECT pageno AS page FROM dbstat WHERE name = ? AND pagetype = 'leaf'")
    .all(damaged);
  tool.close();
  const page = Number(leaves[Math.floor(leaves.length / 2)]?.page);
  damage(fileOf(damaged), (page - 1) * PAGE_BYTES, page * PAGE_BYTES);

  // SQLite notices the damage only when it reads the page.
  service.open(damaged);
  await service.replaceDamaged();
  service.open(damaged);
  const stored = await service.getMessages('long chat', 5000);
  expect(stored.length).toBeGreaterThan(isWhole ? 4999 : 4900);
  expect(await service.getMessages('short chat', 5000)).toHaveLength(100);
  // The rest of the long chat is read from the backend again.
  const known = await service.withConnection(readKnownTimes);
  expect([...known.keys()].sort()).toEqual(isWhole ? ['long chat', 'short chat'] : ['short chat']);
  expect(await hasLostChats(damaged)).toBe(!isWhole);
  const countRows = async (table: string) =>
    (await service.withConnection(({ all }) => all(`SELECT 1 FROM ${table}`))).length;
  // Otherwise, the daily backup would replace a backup that still has the lost messages.
  expect(await countRows('own_backups')).toBe(isWhole ? 1 : 0);
  // Sessions are not copied, because an old session would use a key twice.
  expect(await countRows('halu_ratchet_kv')).toBe(0);
});

test.each(['database or disk is full', 'disk I/O error', 'database is locked', 'malformed JSON'])(
  'after the error "%s", the database is not set aside',
  async (failure) => {
    const userId = idFor(failure);
    const service = await storedTimer(userId);
    const step = vi.spyOn(thisDevice, 'step').mockRejectedValueOnce(new Error(failure));
    onTestFinished(() => step.mockRestore());
    expectWarnings(/open failed/);
    service.open(userId);
    await expect(service.db()).rejects.toThrow(failure);
    await expect(service.db()).rejects.toMatchObject({ cause: { message: failure } });
    service.open(userId);
    expect(await service.getDisappearingTimer('chat')).toBe(60);
  },
);

test('a damaged search index is rebuilt without losing messages', async () => {
  const service = await storedTimer('index');
  service.open('index');
  await service.withConnection((database) =>
    database.run(
      `INSERT INTO messages (id, conversation_id, sender_device_id, sender_user_id, message_type,
        status, created_at, content) VALUES ('1', '', '', '', 'text', '', '', 'hello')`,
    ),
  );
  const tool = new DatabaseSync(fileOf('index'), { defensive: false });
  tool.exec('DELETE FROM messages_fts_data WHERE id > 10');
  tool.close();
  const search = () =>
    service.withConnection((database) =>
      database.all("SELECT rowid AS id FROM messages_fts WHERE messages_fts MATCH 'hello'"),
    );
  const { damaged } = await service.db();
  await expect(search()).rejects.toThrow('corruption');
  await damaged;
  await service.replaceDamaged();

  service.open('index');
  expect(await search()).toEqual([{ id: 1 }]);
  expect(await hasLostChats('index')).toBe(false);
});

test.for<[string, (file: string) => void, ...RegExp[]]>([
  ['is damaged', (file) => damage(file, 100, 9 * PAGE_BYTES), /\[AccountDatabase\] damaged/],
  ['was emptied', (file) => writeFileSync(file, '')],
])(
  'a person whose database %s is offered the backup, and can go on chatting',
  async ([, harm, ...warnings]) => {
    const [asha, bela] = await people('asha', 'bela');
    const chat = await asha.startsChat(bela);
    await asha.sends(chat, 'before');
    await bela.opens(chat);
    await bela.sees(chat, 'before');
    await bela.sends(chat, 'answer');
    const { id, phone } = bela;
    phone.app.useBackupStore.getState().update(id, { restoreOfferHandled: true });
    phone.kill();
    harm(fileOf(id, phone.folder));
    await asha.sends(chat, 'meanwhile');

    expectWarnings(...warnings, /session with device is broken/);
    await bela.restarts();
    bela.startsApp();
    await expect.poll(() => bela.opened).toEqual(['/backup/restore']);
    await bela.opens(chat);
    await asha.sends(chat, 'after');
    const lost = 'Sent from this device before it was reset; no copy is kept here.';
    await bela.sees(chat, 'before', lost, 'meanwhile', 'after');
    await bela.sends(chat, 'good');
    await asha.opens(chat);
    await asha.sees(chat, 'before', 'answer', 'meanwhile', 'after', 'good');
  },
);
