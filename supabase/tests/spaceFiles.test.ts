/*
 * Tests the file list of a space against a member who floods it, and the cleanup that comes with a
 * ban. Rows that would take too long to create, or that must look old, are written by SQL as the
 * database owner, and everything else goes through the procedures.
 */
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { senders } from './sender.fixture.ts';
import { addFile, makeSpace } from './space.fixture.ts';

const backend = await ownBackend();
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

const PHOTO = { p_name: 'photo', p_url: 'https://files.invalid/photo', p_size: 5 };

test('thousands of files and empty folders of one member hide no others, and a member can create 100 folders a day', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id } = await makeSpace(owner, 'community', member);
  const photo = await addFile(owner, id, PHOTO);
  // The two array entries turn each of the 1000 numbers into two rows, a folder without a URL and
  // a file with one, so 2000 rows are newer than the photo.
  await sql(
    `insert into public.space_files (space_id, uploader_id, is_folder, name, url)
     select $1, $2, url is null, 'junk', url
     from generate_series(1, 1000), unnest(array[null, 'https://files.invalid/junk']) url`,
    [id, member.id],
  );
  expect(await owner.call('space_list_files', { p_space: id })).toContainEqual(photo);

  for (let count = 0; count < 100; count++) await addFile(member, id);
  // The 101st folder is refused. The 1000 folders from the SQL above did not use up the limit, and
  // a file is still accepted afterwards.
  await expect(addFile(member, id)).rejects.toThrow('too fast');
  await addFile(member, id, PHOTO);
});

test('a ban with cleanup deletes what the person has recently added to the files, but nothing of others', async () => {
  const [owner, spammer] = await senders(backend, 'owner', 'spammer');
  const { id } = await makeSpace(owner, 'community', spammer);
  const add = async (who: typeof owner, name: string, p_parent: string | null = null, more = {}) =>
    (await addFile(who, id, { ...more, p_name: name, p_parent })).id as string;
  const shared = await add(spammer, 'shared');
  const inner = await add(spammer, 'inner', shared);
  await add(spammer, 'junk', inner);
  await add(owner, 'holiday', inner, PHOTO);
  await add(spammer, 'deep junk', await add(spammer, 'full of junk'), PHOTO);
  // The inner call runs first, because the file needs the id of its folder. Only the file is made
  // older below, while the folder stays recent.
  const old = await add(spammer, 'old', await add(spammer, 'holds the old file'), PHOTO);
  await sql(`update public.space_files set created_at = now() - interval '2 hours' where id = $1`, [
    old,
  ]);

  const names = async () =>
    (await owner.call('space_list_files', { p_space: id }))
      .map(({ name }: { name: string }) => name)
      .sort();
  const ban = (p_purge_seconds: number) =>
    owner.call('space_ban_member', {
      ...{ p_space: id, p_user: spammer.id, p_reason: null },
      p_purge_seconds,
    });
  await ban(0);
  // With 0 seconds nothing is deleted: all 8 entries are still there.
  expect(await names()).toHaveLength(8);
  await ban(3600);
  // The file is 7200 seconds old and the purge covers 3600, so it stays and keeps its folder. The
  // owner's "holiday" likewise keeps "inner" and "shared", although the banned person made both.
  // Three of the 8 entries go.
  expect(await names()).toEqual(['holds the old file', 'holiday', 'inner', 'old', 'shared']);
});
