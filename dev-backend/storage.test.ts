/*
 * Tests the file storage through the public client and, where the exact address or header matters,
 * through `fetch`. One backend serves all tests: the bucket "own" gives signed-in callers a folder
 * named after their id, and "pictures" is public with limits. Several tests compare the files on
 * disk before and after, so they must not run at the same time as others in this file.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { type Caller, ownBackend } from '../test/backend.ts';

const backend = await ownBackend();
// The first policy names no command, so it covers reading and writing, and its `using` condition
// also checks new rows. The second allows inserts only; pictures are read through their public
// address instead.
await backend.database.asOwner((query) =>
  query(`
    insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types) values
      ('own', 'own', false, null, null), ('pictures', 'pictures', true, 10, '{image/*}');
    create policy "own folder" on storage.objects to authenticated
      using (bucket_id = 'own' and (storage.foldername(name))[1] = (select auth.uid()::text));
    create policy "everybody adds pictures" on storage.objects for insert to authenticated
      with check (bucket_id = 'pictures')`),
);
const asha = await backend.signedIn('asha');
const own = ({ storage }: Caller) => storage.from('own');
const ashas = (name: string) => `${asha.id}/${name}`;
/**
 * Lists folders as well as files, so the tests compare differences rather than totals.
 */
const allFiles = () => readdirSync(path.join(backend.folder, 'files'), { recursive: true });

test('a file is stored, replaced, listed, read and removed', async () => {
  const files = own(asha).throwOnError();
  const before = allFiles().length;
  const { data: first } = await files.upload(ashas('backup.bin'), 'first');
  const { data: second } = await files.upload(ashas('backup.bin'), new Uint8Array([1, 2]), {
    upsert: true,
    contentType: 'application/octet-stream',
    headers: { 'cache-control': 'no-store' },
  });
  await files.upload(ashas('folder/other'), 'other');
  // Replacing a file keeps its identity, so the caller gets the same data back.
  expect(second).toEqual(first);
  // Three uploads add two files, because the content that was replaced is deleted.
  expect(allFiles()).toHaveLength(before + 2);

  // The capital letter shows that the search ignores case.
  const { data: entries } = await files.list(asha.id, { search: 'Backup' });
  expect(entries).toMatchObject([
    {
      name: 'backup.bin',
      metadata: { size: 2, mimetype: 'application/octet-stream', cacheControl: 'no-store' },
    },
  ]);
  // Both times are texts in the same format, so comparing them as texts compares the times.
  expect(String(entries?.[0]?.updated_at) > String(entries?.[0]?.created_at)).toBe(true);
  const { data: all } = await files.list(asha.id, { sortBy: { column: 'name', order: 'desc' } });
  // A folder is no stored object but follows from the name "folder/other", so its id is null.
  expect(all?.map(({ name, id }) => [name, id === null])).toEqual([
    ['folder', true],
    ['backup.bin', false],
  ]);
  const { data } = await files.download(ashas('backup.bin'));
  expect(await data?.bytes()).toEqual(new Uint8Array([1, 2]));

  // A name that was never stored is no error; it is just absent from the result.
  const names = [ashas('backup.bin'), ashas('folder/other'), ashas('never stored')];
  const { data: removed } = await files.remove(names);
  expect(removed?.map(({ name }) => name).sort()).toEqual(names.slice(0, 2));
  // The HTTP status is 400, while the body carries the more exact code 404.
  expect(await own(asha).download(ashas('backup.bin'))).toMatchObject({
    error: { status: 400, statusCode: '404', message: 'Object not found' },
  });
  expect(allFiles()).toHaveLength(before);
});

test('row rules apply to every request, with the rights of its caller', async () => {
  await own(asha).upload(ashas('letter'), 'mine');
  for (const caller of [await backend.signedIn('stranger'), backend.signedOut]) {
    const files = caller.storage.from('own');
    // Writing is refused with 403, but reading gives 404, as if the file did not exist. So a
    // stranger does not learn which names are taken.
    const refused = [
      ['403', files.upload(ashas('planted'), 'x')],
      ['403', files.upload(ashas('letter'), 'x', { upsert: true })],
      ['403', files.createSignedUploadUrl(ashas('planted'))],
      ['404', files.createSignedUrl(ashas('letter'), 60)],
      ['404', files.download(ashas('letter'))],
    ] as const;
    for (const [statusCode, call] of refused)
      expect(await call).toMatchObject({ data: null, error: { statusCode } });
    // A request for several addresses succeeds as a whole and reports the failure beside the path
    // concerned.
    expect(await files.createSignedUrls([ashas('letter')], 60)).toMatchObject({
      data: [{ path: ashas('letter'), signedUrl: null, error: 'Object not found' }],
    });
    // Listing and removing skip rows that the caller may not see, so the result is empty instead
    // of an error.
    expect((await files.list(asha.id)).data).toEqual([]);
    expect((await files.remove([ashas('letter')])).data).toEqual([]);
  }
  // Proves that the refused overwriting and removing left the content alone.
  expect(await (await own(asha).download(ashas('letter'))).data?.text()).toBe('mine');
});

test('a signed address needs no sign-in, and is valid only for its file and time', async () => {
  // Spaces, quotes, brackets and "&" must survive being put into an address and read back.
  const name = ashas("letter (it's sealed) & more");
  const { data: upload } = await own(asha).createSignedUploadUrl(name);
  const put = (address = '') => fetch(address, { method: 'PUT', body: 'sealed' });
  const signedUrl = upload?.signedUrl ?? '';
  // `replace` changes the first match, which is in the path, so the signature no longer fits the
  // file.
  expect((await put(signedUrl.replace('letter', 'other'))).status).toBe(400);
  expect((await put(signedUrl)).status).toBe(200);
  // The address stays valid after its first use, but it was made without `upsert`, so the file
  // that now exists causes a conflict.
  expect(await (await put(signedUrl)).json()).toMatchObject({ statusCode: '409' });

  const { data: download } = await own(asha).createSignedUrl(name, 60);
  // Valid for 0 seconds, so it has expired by the time it is used.
  const { data: over } = await own(asha).createSignedUrl(name, 0);
  const read = (address = '', range = '') => fetch(address, { headers: { range } });
  expect(await (await read(download?.signedUrl)).text()).toBe('sealed');
  for (const refused of [over?.signedUrl, download?.signedUrl.replace('letter', 'other')])
    expect((await read(refused)).status).toBe(400);

  // Positions in "sealed" run from 0 to 5, both ends included. "4-" means to the end, "-3" means
  // the last three bytes, and the end 99 is cut to 5.
  const parts = { 'bytes=0-1': 'se', 'bytes=4-': 'ed', 'bytes=-3': 'led', 'bytes=2-99': 'aled' };
  for (const [range, text] of Object.entries(parts)) {
    const part = await read(download?.signedUrl, range);
    expect([part.status, await part.text()]).toEqual([206, text]);
  }
  // Position 6 is the first one past the end, so no byte can be sent, and the header tells the
  // real size.
  const beyond = await read(download?.signedUrl, 'bytes=6-');
  expect([beyond.status, beyond.headers.get('content-range')]).toEqual([416, 'bytes */6']);
});

test('a bucket checks types and sizes, and everybody can read a public one', async () => {
  const pictures = asha.storage.from('pictures');
  // Each attempt breaks at most one rule: 10 bytes are just allowed, "<script>" is short but has
  // the wrong type, and the last one is a picture of 11 bytes.
  const attempts = {
    'image/png': [new Blob(['0123456789'], { type: 'image/png' }), null],
    'text/html': [new Blob(['<script>'], { type: 'text/html' }), '415'],
    'too large': [new Blob(['0123456789a'], { type: 'image/png' }), '413'],
  } as const;
  for (const [name, [content, statusCode]] of Object.entries(attempts)) {
    const { error } = await pictures.upload(name, content);
    expect(error && 'statusCode' in error ? error.statusCode : null).toBe(statusCode);
  }
  const picture = await fetch(pictures.getPublicUrl('image/png').data.publicUrl);
  expect(picture.headers.get('content-type')).toBe('image/png');
  expect(picture.headers.get('cache-control')).toBe('max-age=3600');
  expect(await picture.text()).toBe('0123456789');
  await own(asha).upload(ashas('private'), 'x');
  // `getPublicUrl` only builds the address and asks nobody, so the refusal shows when it is
  // fetched.
  expect((await fetch(own(asha).getPublicUrl(ashas('private')).data.publicUrl)).status).toBe(400);
});

test('files can have any allowed name, and no name leads out of the folder', async () => {
  // Names that clash if used directly as paths: "a" as both file and folder, "a" and "A" where
  // case is ignored, "CON" on Windows, and 800 characters where 255 are the usual limit. Each
  // content is its own name, and reading starts after the last upload, so a mix-up would show.
  const names = ['a', 'A', 'a/b', 'a/b/c', 'CON', 'x: *.', 'long'.repeat(200)];
  for (const name of names) await own(asha).throwOnError().upload(ashas(name), name);
  for (const name of names)
    expect(await (await own(asha).download(ashas(name))).data?.text()).toBe(name);

  const token = backend.tokens.sign({ role: 'authenticated', sub: asha.id });
  const headers = { authorization: `Bearer ${token}` };
  // The slashes are encoded, so `fetch` does not resolve the ".." itself and the server sees it.
  // The list also has a backslash, a null character, a letter outside ASCII and an empty folder
  // name.
  const climbing = [
    '%2e%2e%2fsecret',
    'a%2f..%2f..%2fb',
    '..%5Csecret',
    '%00',
    '%C3%BC',
    'a%2F%2Fb',
  ];
  for (const name of climbing) {
    const address = `${backend.address}/storage/v1/object/own/${asha.id}%2f${name}`;
    const response = await fetch(address, { method: 'POST', body: 'x', headers });
    expect(await response.json()).toMatchObject({ statusCode: '400', error: 'InvalidKey' });
  }
});

test('an interrupted upload keeps the old file and leaves nothing behind', async () => {
  await own(asha).upload(ashas('draft'), 'whole');
  const before = allFiles();
  // Breaks off only once a new file is on disk, so the upload is surely cut in the middle and not
  // before it began.
  const breaking = new ReadableStream({
    async start(line) {
      line.enqueue(new Uint8Array(100_000));
      await expect.poll(allFiles).toHaveLength(before.length + 1);
      line.error(new Error('The line is cut.'));
    },
  });
  const { error } = await own(asha).upload(ashas('draft'), breaking, { upsert: true });
  expect(error).not.toBeNull();
  // The server notices the break a little later, hence the polling. Comparing names, not just
  // their number, shows that the old file stayed in place.
  await expect.poll(allFiles).toEqual(before);
  expect(await (await own(asha).download(ashas('draft'))).data?.text()).toBe('whole');
});

test('of simultaneous uploads one is kept, and readers never get a mixture', async () => {
  const before = allFiles().length;
  // Each upload repeats one digit 200,000 times, so a mixture of two would contain different
  // digits.
  const uploadAll = (name: string, upsert: boolean) =>
    Promise.all(
      [...'0123456789'].map((digit) =>
        own(asha).upload(ashas(name), digit.repeat(200_000), { upsert }),
      ),
    );
  const once = await uploadAll('once', false);
  expect(once.filter(({ error }) => !error)).toHaveLength(1);

  let isOver = false;
  const overwriting = uploadAll('once', true).finally(() => {
    isOver = true;
  });
  // Reads as long as the uploads run. The pattern wants one digit and the same digit 199,999 more
  // times, which also rules out a shortened file.
  while (!isOver) {
    const { data } = await own(asha).throwOnError().download(ashas('once'));
    expect(await data?.text()).toMatch(/^(\d)\1{199999}$/);
  }
  expect((await overwriting).filter(({ error }) => error)).toEqual([]);
  // Twenty uploads leave one file: the content of those that were refused or overwritten is gone.
  expect(allFiles()).toHaveLength(before + 1);
});
