import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, onTestFinished, test, vi } from 'vitest';
import { people } from '../../../test/person';
import { expectWarnings } from '../../../test/warnings';
import { databaseNameOf } from './accountDatabase';
import { hasBegunAnew } from './damagedDatabase';
import { DatabaseService } from './databaseService';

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
])('a file that %s is set aside, and a new one begun', async (what, begin, end) => {
  const userId = idFor(what);
  const service = await storedTimer(userId);
  damage(fileOf(userId), begin, end);
  const damaged = readFileSync(fileOf(userId));
  expectWarnings(/\[AccountDatabase\] damaged/);

  service.open(userId);
  expect(await service.getDisappearingTimer('chat')).toBe(0);
  await service.setDisappearingTimer('chat', 30);
  expect(await hasBegunAnew(userId)).toBe(true);
  expect(readFileSync(`${fileOf(userId)}.damaged`).equals(damaged)).toBe(true);
  await service.close();
  service.open(userId);
  expect(await service.getDisappearingTimer('chat')).toBe(30);
});

test.each(['database or disk is full', 'disk I/O error', 'database is locked', 'malformed JSON'])(
  'for "%s" nothing is set aside',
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

test('a damaged search index costs no message', async () => {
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
  expect(await hasBegunAnew('index')).toBe(false);
});

test.for<[string, (file: string) => void, ...RegExp[]]>([
  ['is damaged', (file) => damage(file, 100, 9 * PAGE_BYTES), /\[AccountDatabase\] damaged/],
  ['was emptied', (file) => writeFileSync(file, '')],
])(
  'whose database %s is told, offered the backup, and goes on with everybody',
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
