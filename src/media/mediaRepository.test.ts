/*
 * Sends and receives attachments from end to end between simulated phones, each with its own app,
 * network and files. Most tests create two people with a common chat, let one upload and the other
 * download, and then list what is left in the cache folder. Failures are caused by replacing a
 * phone's network or by ending its app at a chosen step. The helpers at the end prepare the
 * people, the files and the listing.
 */
import { expect, test, vi } from 'vitest';
import { losesAnswers, type Network, offline, online } from '../../test/network';
import { type Person, person } from '../../test/person';
import { expectWarnings } from '../../test/warnings';
import type { PickedMedia } from './mediaRepository';

/**
 * 13,600 bytes less than 50 MB, which is 52,428,800 bytes.
 */
const LARGEST = 52_415_200;
const SEVERAL_PIECES = 600_000;

test('the largest file is sent with progress, and only its decrypted copy is left', async () => {
  const { asha, bela, chat } = await twoPeople();
  const content = bytes(LARGEST);
  // A set keeps the order of first insertion, so repeated progress calls count once and the joined
  // text also proves the order of the phases.
  const phases = new Set<string>();
  const onProgress = (phase: string) => phases.add(phase);
  const media = await sends(asha, content, chat, { onProgress });
  const uri = await mediaOf(bela).downloadDecrypted(media, { onProgress });
  expect([...phases].join()).toBe(
    'preparing,encrypting,uploading,verifying,downloading,decrypting',
  );
  expect(Buffer.from(await bela.phone.app.fileAt(uri).read()).equals(content)).toBe(true);
  // The sender's original lies in the document folder, so it isn't listed here. The encrypted file
  // was disposed of after the upload.
  expect(cachedBy(asha)).toEqual([]);
  expect(cachedBy(bela)).toEqual([`halu-media/${bela.id}/${media.mediaId}.pdf`]);
});

test('photos and videos are sent with a small preview, if one can be made', async () => {
  const { asha, chat } = await twoPeople();
  const send = async (kind: 'image' | 'video', content: string) => {
    // The content is just a text with the dimensions. No width or height is passed, so the
    // expected ones must come from the preview, which keeps the ratio of 3 to 4. The file name
    // loses everything up to its last backslash.
    const picked = { ...(await file(asha, content)), kind, fileName: 'C:\\at the sea' };
    return mediaOf(asha).uploadEncrypted(picked, chat);
  };
  const seen = { width: 3000, height: 4000, thumb: btoa('36 x 48'), fileName: 'at the sea' };
  expect(await send('image', '3000 x 4000')).toMatchObject(seen);
  expect(await send('video', '3000 x 4000')).toMatchObject(seen);
  expect(cachedBy(asha)).toEqual([]);

  // Silences a single warning. A failed preview must not stop the upload, it only leaves out
  // `thumb`.
  const warn = vi.spyOn(console, 'warn').mockReturnValueOnce();
  expect((await send('image', 'broken')).thumb).toBeUndefined();
  expect(warn).toHaveBeenCalledWith('[thumbnails] image preview failed:', expect.anything());
});

test('stickers and GIFs are sent from memory', async () => {
  const { asha, bela, chat } = await twoPeople();
  const send = (length: number) =>
    asha.phone.app.uploadEncryptedBytes(bytes(length), chat, { mimeType: 'image/webp' });
  await expect(send(0)).rejects.toThrow('Empty file');
  // One byte over the limit. The limit itself is still allowed, as the next step shows.
  await expect(send(8_388_609)).rejects.toThrow('This file is too large to send.');
  const uri = await mediaOf(bela).downloadDecrypted(await send(8_388_608));
  expect(bela.phone.app.fileAt(uri).size).toBe(8_388_608);
});

test('two views of one attachment share its download', async () => {
  const { asha, bela, chat } = await twoPeople();
  const media = await sends(asha, bytes(1000), chat);
  let requests = 0;
  bela.phone.setNetwork((send) => {
    requests++;
    return send();
  });
  // The second call finds the first download because downloadDecrypted registers it before its
  // first await. One download needs two requests, one for the address and one for the encrypted
  // file, so separate downloads would make four.
  const views = [1, 2].map(() => mediaOf(bela).downloadDecrypted(media));
  const [one, other] = await Promise.all(views);
  expect([one, requests]).toEqual([other, 2]);
  expect(mediaOf(bela).findCached(media)).toBe(one);
});

test.each<[string, Network]>([
  ['without a line', offline],
  ['when answers are lost', losesAnswers],
])('%s, sending and receiving fail, leave nothing and work later', async (_, network) => {
  const { asha, bela, chat } = await twoPeople();
  asha.phone.setNetwork(network);
  await expect(sends(asha, bytes(1000), chat)).rejects.toThrow();
  asha.phone.setNetwork(online);
  const media = await sends(asha, bytes(1000), chat);

  bela.phone.setNetwork(network);
  await expect(mediaOf(bela).downloadDecrypted(media)).rejects.toThrow();
  expect([cachedBy(asha), cachedBy(bela)]).toEqual([[], []]);
  // A failed download removes itself from the running ones. Otherwise this call would get the old
  // rejection again.
  bela.phone.setNetwork(online);
  await mediaOf(bela).downloadDecrypted(media);
});

test('a refused upload has a readable reason', async () => {
  const { asha, bela, chat } = await twoPeople();
  expectWarnings(/upload failed: 403/);
  const tooLarge = { name: 'MediaTooLargeError', message: 'Halu can send files up to 50 MB.' };
  // The size limit of the server can arrive as status 413 or as status 400 with 413 in the body.
  // Both must give the same error.
  for (const [status, body, refusal] of [
    [413, '', tooLarge],
    [400, '{"statusCode":"413","error":"Payload too large"}', tooLarge],
    [403, '', { message: 'Upload failed (403). Please try again.' }],
  ] as const) {
    // The request still reaches the server, and only its answer is replaced. With 10 bytes, the
    // app's own size check can't be what refuses the file.
    asha.phone.setNetwork(async (send) => {
      const answer = await send();
      return answer.url.includes('/upload/sign/') ? new Response(body, { status }) : answer;
    });
    await expect(sends(asha, bytes(10), chat)).rejects.toMatchObject(refusal);
  }
  asha.phone.setNetwork(online);
  const media = await sends(asha, bytes(10), chat);
  const stranger = await person('chitra');
  await expect(mediaOf(stranger).downloadDecrypted(media)).rejects.toThrow('no longer available');
  // Only the hash in the description differs, the uploaded file is unchanged.
  const damaged = mediaOf(bela).downloadDecrypted({ ...media, hash: '0'.repeat(64) });
  await expect(damaged).rejects.toThrow('Media integrity check failed');
  expect(cachedBy(bela)).toEqual([]);
});

test('an app that ends at any moment leaves no partial file', async () => {
  const { asha, bela, chat } = await twoPeople();
  // Ends the app one step later in each round, until a round finishes its work before the app
  // would end.
  for (let step = 0, died = true; died; step++) {
    died = await asha.phone.diesAt(step, () => sends(asha, bytes(SEVERAL_PIECES), chat));
    await startsAgain(asha);
    await expect.poll(() => cachedBy(asha)).toEqual([]);
  }
  const media = await sends(asha, bytes(SEVERAL_PIECES), chat);
  for (let step = 0, died = true; died; step++) {
    died = await bela.phone.diesAt(step, () => mediaOf(bela).downloadDecrypted(media));
    await startsAgain(bela);
    // The app may end after the file is complete, so a cached file is allowed. It must have its
    // full size, because the cache takes any file that isn't empty for a whole one.
    const cached = mediaOf(bela).findCached(media);
    await expect.poll(() => cachedBy(bela).length).toBe(cached ? 1 : 0);
    if (cached) expect(bela.phone.app.fileAt(cached).size).toBe(SEVERAL_PIECES);
    // Otherwise the next round would find the file in the cache and download nothing.
    await mediaOf(bela).evict(media);
  }
});

test('signing out deletes the decrypted files, even those that are still being downloaded', async () => {
  const { asha, bela, chat } = await twoPeople();
  bela.phone.app.cleanUpAccountFiles();
  await mediaOf(bela).downloadDecrypted(await sends(asha, bytes(1000), chat));
  const late = await sends(asha, bytes(5_000_000), chat);
  // Two gates fix the order: the download waits with its answer from the storage until the
  // sign-out is reported, and the sign-out starts only when that answer is there.
  const [comes, isSignedOut] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  bela.phone.setNetwork(async (send) => {
    const answer = await send();
    if (answer.url.includes('/storage/')) {
      comes.resolve();
      await isSignedOut.promise;
    }
    return answer;
  });
  bela.phone.app.onSignedOut(isSignedOut.resolve);
  // Turns the rejection into a value, so that it doesn't count as unhandled while the test awaits
  // the sign-out.
  const download = mediaOf(bela)
    .downloadDecrypted(late)
    .catch((error) => error);
  await comes.promise;
  await bela.account.logout();
  expect(cachedBy(bela)).toEqual([]);
  expect(await download).toBeInstanceOf(Error);
  // Checked again because the download went on after the sign-out and could have written its file
  // since.
  expect(cachedBy(bela)).toEqual([]);
});

test('a document is handed to another app under its own name', async () => {
  const { asha, chat } = await twoPeople();
  const media = await sends(asha, 'notes', chat);
  // The long name has 244 characters but 724 bytes, more than the 255 that fit. The limit is 85 -
  // 4 = 81 characters before the extension, but a cut there would split a written syllable, so 80
  // remain. That makes 80 * 3 + 4 = 244 bytes.
  for (const [fileName, name] of [
    ['Bill.pdf', 'Bill.pdf'],
    [undefined, `file-${media.mediaId.slice(0, 8)}`],
    [`${'नमस्ते'.repeat(40)}.pdf`, `${'नमस्ते'.repeat(40).slice(0, 80)}.pdf`],
  ]) {
    await mediaOf(asha).openDocument({ ...media, fileName });
    const shared = JSON.parse(asha.phone.values.get('shared file') ?? '');
    expect(shared).toMatchObject({ name, mimeType: 'application/pdf' });
    // Each round deletes the copy of the round before.
    expect(cachedBy(asha).filter((path) => path.includes('/share/'))).toHaveLength(1);
  }
});

test('pickers return what the person chose, and report a missing permission', async () => {
  const { phone } = await person('asha');
  const choose = (picked: object) => phone.values.set('picked file', JSON.stringify(picked));
  const media = phone.app.mediaRepository;
  expect(await media.pickFromLibrary()).toBeNull();
  choose({ uri: 'a', isVideo: true });
  expect(await media.pickFromCamera()).toEqual({
    uri: 'a',
    kind: 'video',
    mimeType: 'video/mp4',
    size: 0,
    isFromCamera: true,
  });
  // An empty type counts as missing and gets the general one. The size is 60 * 1,048,576 bytes.
  choose({ uri: 'b', mimeType: '', size: 62_914_560 });
  const document = await media.pickDocument();
  expect(document).toMatchObject({ kind: 'document', mimeType: 'application/octet-stream' });
  expect(() => document && media.assertSendable(document)).toThrow(
    'This file is 60.0 MB. Halu can send files up to 50 MB.',
  );
  phone.values.set('refused source', 'camera');
  await expect(media.pickFromCamera()).rejects.toThrow('Allow camera access in Settings');
});

async function twoPeople() {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const { data } = await asha.phone.app.supabase
    .rpc('create_direct_conversation', { p_other_user_id: bela.id })
    .throwOnError();
  return { asha, bela, chat: String(data) };
}

const mediaOf = ({ phone }: Person) => phone.app.mediaRepository;

/**
 * Values wrap at 256, so index 9 holds 279 - 256 = 23. The same length gives the same content.
 */
const bytes = (length: number) => new Uint8Array(length).map((_, i) => i * 31);

/**
 * Writes to the document folder, so that cachedBy doesn't count the original. The size is read
 * after writing.
 */
async function file({ phone }: Person, content: Uint8Array | string): Promise<PickedMedia> {
  const picked = phone.app.documentFolder.file('picked');
  await picked.write(content);
  return { uri: picked.uri, kind: 'document', mimeType: 'application/pdf', size: picked.size };
}

async function sends(
  somebody: Person,
  content: Uint8Array | string,
  chat: string,
  options?: { onProgress(phase: string): void },
) {
  return mediaOf(somebody).uploadEncrypted(await file(somebody, content), chat, options);
}

/**
 * Nothing here waits for the clean-up to finish, so callers poll the cache afterwards.
 */
async function startsAgain({ phone }: Person) {
  phone.start();
  phone.app.cleanUpAccountFiles();
  await phone.app.useAuthStore.getState().initialize();
}

/** The paths of all files in the cache of somebody's phone. */
function cachedBy({ phone }: Person): string[] {
  // Goes through the folders recursively and puts each folder's name before its paths. Empty
  // folders give no path, so they don't count as leftovers.
  const pathsIn = ({ files, folders }: ReturnType<typeof phone.app.cacheFolder.list>): string[] => [
    ...files.map(({ name }) => name),
    ...folders.flatMap((folder) => pathsIn(folder.list()).map((path) => `${folder.name}/${path}`)),
  ];
  return pathsIn(phone.app.cacheFolder.list());
}
