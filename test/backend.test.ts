/*
 * Checks the test helpers themselves: that callers of one backend are kept apart by row-level
 * security, and that a delete without a condition is found. The first test uses the backend of
 * this file. The second makes its faulty delete in a database of its own, because the file's
 * backend is searched for such writes when it stops.
 */
import { expect, test } from 'vitest';
import { Database } from '../dev-backend/database';
import { askService } from './askService';
import { ownBackend } from './backend';
import { findWholeTableWrites } from './wholeTableWrites';

const backend = await ownBackend();

test('signed-in test callers have their own rights, and signed-out ones have none', async () => {
  await backend.database.asOwner((query) =>
    query(`
      create table notes (owner uuid default auth.uid(), text text);
      alter table notes enable row level security;
      grant select, insert on notes to authenticated;
      create policy own on notes to authenticated using (owner = auth.uid())`),
  );
  const [asha, stranger] = [await backend.signedIn('asha'), await backend.signedIn('stranger')];
  await asha.from('notes').insert({ text: 'mine' }).throwOnError();
  // The insert named no owner, so the column default filled in the caller's id.
  expect((await asha.from('notes').select()).data).toEqual([{ owner: asha.id, text: 'mine' }]);
  expect((await stranger.from('notes').select()).data).toEqual([]);
  // PostgreSQL's code for insufficient privilege: without a grant the query fails, while the
  // stranger has the grant and just sees no rows.
  expect((await backend.signedOut.from('notes').select()).error?.code).toBe('42501');
});

test('a procedure that changes a whole table without a condition is reported', async () => {
  const database = new Database(await askService('database'));
  await database.asOwner((query) =>
    query(`do $$ begin
      create temp table notes (text text);
      delete from notes;
      delete from notes where true;
    end $$`),
  );
  expect(await findWholeTableWrites(database.url)).toEqual(['delete from notes']);
  await database.close();
});
