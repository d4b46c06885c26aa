/*
 * Tests stories from end to end: each person has a phone with its own app, and all of them use the
 * same backend. The tests act through the stores and compare what `shownTo` makes of the stories,
 * which is a text, a kind of media or an error. Networks that fail, repeat or hold back answers
 * create the awkward moments. `friends` comes first in each test, because it sets up the chats
 * that make people contacts. `sees` only waits, so it needs `watches` before it, while `loads`
 * asks the backend itself.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Database } from '../../dev-backend/database.ts';
import { askService } from '../../test/askService';
import { holdsAnswers, type Network, offline, online } from '../../test/network';
import { type Person, people } from '../../test/person';
import { expectWarnings } from '../../test/warnings';
import type { PickedStoryMedia } from './storyMedia';
import type { StoryRecord } from './storyRecord';

test("a story reaches its audience and the author's other device, counts views, and is still there after a restart", async () => {
  const { asha, bela, chandra, chat } = await friends();
  const tablet = await asha.takesTablet();
  await storiesOf(asha).setPrivacy({ audience: 'contacts_except' });
  await storiesOf(asha).setPrivacy(leavesOut(chandra));
  // From here on, these three get changes without loading. Chandra is left out, as she must not
  // get any.
  for (const who of [asha, tablet, bela]) await watches(who);

  // Only bela counts as a recipient. Chandra is excluded, and the author's own tablet gets the
  // story without being counted.
  expect(await posts(asha, '  Monsoon!  ')).toBe(1);
  await sees(bela, 'Monsoon!');
  await sees(tablet, 'Monsoon!');
  // Chandra asks the backend herself, so the empty list doesn't just mean that no update has
  // arrived.
  expect(await loads(chandra)).toEqual([]);
  const { data: rows } = await asha.phone.app.supabase.from('stories').select().throwOnError();
  const body = Buffer.from(JSON.parse(rows[0]?.ciphertext ?? '').c, 'base64url');
  // Searches the decoded bytes as well as the row, because base64url would hide readable text from
  // a plain search.
  expect(JSON.stringify(rows) + body).not.toContain('Monsoon');

  const story = firstOf(bela);
  expect(story.authorName).toBe('asha');
  storiesOf(bela).markSeen(story);
  // The view is counted on the tablet, which neither posted the story nor opened it.
  await expect.poll(() => storiesOf(tablet).viewCounts).toEqual({ [story.id]: 1 });
  expect(await asha.phone.app.storyRepository.viewers(story.id)).toMatchObject([
    { displayName: 'bela' },
  ]);
  await bela.phone.app.replyToStory(story, ' At last ');
  await asha.opens(chat);
  await asha.sees(chat, '↩️ Replied to your story · “Monsoon!”\nAt last');
  await storiesOf(asha).setAllowReplies(story.id, false);
  await expect.poll(() => firstOf(bela).allowReplies).toBe(false);

  for (const who of [asha, bela]) {
    await who.restarts();
    expect(await loads(who)).toEqual(['Monsoon!']);
  }
  // The marks were made before the restart, so they must have been read back from the device.
  expect(Object.keys(storiesOf(bela).seen)).toEqual([story.id]);
  const later = await bela.takesTablet();
  // The story has no key slot for a device that was linked later. It is still listed, with the
  // reason in place of its text.
  expect(await loads(later)).toEqual(['This story was shared before this device was linked.']);
});

test('a story is posted only once if the first response was lost and the person retries', async () => {
  const { asha, bela } = await friends();
  await postsWithoutAnswer(asha, 'Rain');
  expect(await posts(asha, 'Rain')).toBe(2);
  // The server had stored the first attempt although asha saw an error. A second "Rain" here would
  // mean that the retry made a new story.
  expect([shownTo(asha), await loads(bela)]).toEqual([['Rain'], ['Rain']]);
  // A request may also arrive twice.
  asha.phone.network = (send) => send().then(send);
  expect(await posts(asha, 'Rain')).toBe(2);
  // One is from the retry above and one from the doubled request. A third would mean that the
  // repeated request was stored twice.
  expect(await loads(bela)).toEqual(['Rain', 'Rain']);
});

test('retrying after a lost response removes the story from people who were excluded since', async () => {
  const { asha, bela, chandra } = await friends();
  await postsWithoutAnswer(asha, 'Rain');
  // Chandra already has the story, although it looks like a failure to asha. The retry therefore
  // has to take it away again, not just leave her out.
  expect(await loads(chandra)).toEqual(['Rain']);
  await storiesOf(asha).setPrivacy({ audience: 'contacts_except' });
  await storiesOf(asha).setPrivacy(leavesOut(chandra));
  expect(await posts(asha, 'Rain')).toBe(1);
  expect([await loads(bela), await loads(chandra)]).toEqual([['Rain'], []]);
});

test('more than 1000 stories are all loaded, and the newest stays readable', async () => {
  const { asha, bela } = await friends();
  // Posted before the older rows are added. Those are dated an hour back, so this one still comes
  // last.
  await posts(asha, 'Last');
  const database = new Database((await askService('backend')).databaseUrl);
  onTestFinished(() => database.close());
  await database.asOwner((query) => query(OLDER_STORIES, [bela.id, asha.id]));

  await loads(asha);
  await asha.restarts();
  const shown = await loads(asha);
  // The thousand added stories and her own. They can't be decrypted, yet they are listed and must
  // not push out the newest.
  expect([shown.length, shown.at(-1)]).toEqual([1001, 'Last']);
});

/** Adds a thousand stories by $1 for $2, which nobody can read. */
const OLDER_STORIES = `
  with posted as (
    insert into public.stories (id, author_id, author_device_id, ciphertext, story_type, created_at)
    select gen_random_uuid(), user_id, id, '{}', 'text', now() - interval '1 hour'
    from public.devices, generate_series(1, 1000) where user_id = $1 returning id
  )
  insert into public.story_recipients select id, $2, '{}' from posted`;

test('people who have turned off read receipts are not listed as viewers', async () => {
  const { asha, bela } = await friends();
  await posts(asha, 'Hello');
  await loads(bela);
  // Must come before `markSeen`, since the test is about a view that happens with receipts turned
  // off.
  await bela.phone.app.updatePrivacySettings({ readReceipts: false });
  storiesOf(bela).markSeen(firstOf(bela));
  await loads(bela);
  expect(await asha.phone.app.storyRepository.viewers(firstOf(asha).id)).toEqual([]);
  // The story still counts as seen on bela's own device. Only the author isn't told.
  expect(Object.keys(storiesOf(bela).seen)).toHaveLength(1);
});

test.for<[string, (asha: Person, bela: Person, id: string) => Promise<unknown>]>([
  ['deleted', (asha, _, id) => storiesOf(asha).deleteStory(id)],
  ['hidden', (asha, bela, id) => asha.phone.app.storyRepository.hideFrom(id, [bela.id])],
  [
    'deleted while the app is closed',
    async (asha, bela, id) => {
      // Killed before the deletion, so that no live update can reach the app. The next load has to
      // find out by itself that the story is gone.
      bela.phone.kill();
      await storiesOf(asha).deleteStory(id);
      await bela.restarts();
      await loads(bela);
    },
  ],
  [
    'expired',
    async (_, bela) => {
      bela.phone.setInForeground(false);
      // One second more than a day, which is past the end of the story.
      letTimePass(bela, 24 * 3_600_000 + 1000);
      // Without a network, the backend can't report the end. The app must notice it from the time
      // alone when it returns to the foreground.
      bela.phone.setNetwork(offline);
      bela.phone.setInForeground(true);
    },
  ],
])(
  'a story that is %s leaves no file and no copy of its content on the device',
  async ([, ends]) => {
    const { asha, bela } = await friends();
    await postsPhoto(asha);
    await watches(bela);
    const uri = await opensPhoto(bela);
    // Compares first and then checks for true, so that a failure doesn't print both texts of
    // 560,000 characters.
    expect(readFileSync(new URL(uri), 'utf8') === PHOTO).toBe(true);
    // Proves that there is something to delete. Without it, the zeros below would also pass if
    // nothing had ever been stored.
    expect(await keptBy(bela)).toEqual({ stories: 1, files: 1, payloads: 1 });

    await ends(asha, bela, firstOf(bela).id);
    await expect.poll(() => keptBy(bela)).toEqual({ stories: 0, files: 0, payloads: 0 });
  },
);

test('stories stay visible on a device whose clock is days ahead', async () => {
  const { asha, bela } = await friends();
  await posts(asha, 'Monsoon!');
  await watches(bela);
  // Three days is longer than a story lasts, so an app that trusted this clock would treat the
  // story as expired.
  bela.phone.clockAheadMs = 3 * 24 * 3_600_000;
  bela.phone.setInForeground(true);
  // The first round checks the running app, the second the app after a restart.
  for (let starts = 0; starts < 2; starts++) {
    expect(await loads(bela)).toEqual(['Monsoon!']);
    await bela.restarts();
    await bela.phone.app.sessionService.start(bela.id, String(bela.account.deviceId));
  }
});

test('uploaded photos are encrypted, and signing out deletes local files but not the story', async () => {
  const { asha, bela } = await friends();
  bela.phone.app.cleanUpAccountFiles();
  await postsPhoto(asha);
  await loads(bela);
  const { data } = await bela.phone.app.supabase.storage
    .from('halu-stories')
    .download(mediaOf(bela).path);
  // This download bypasses the app's decryption, so it shows what the storage really holds.
  expect(await data?.text()).not.toContain('a photo');
  await opensPhoto(bela);

  await bela.account.logout();
  expect([storiesOf(bela).stories, filesOf(bela)]).toEqual([[], []]);
  await bela.account.login(bela.email, bela.password);
  await loads(bela);
  // The files were deleted at sign-out, so this is a new download. The photo is plain ASCII, so
  // its size in bytes equals its length.
  expect(bela.phone.app.fileAt(await opensPhoto(bela)).size).toBe(PHOTO.length);
});

test('a download works after the app was killed at any step of an earlier one', async () => {
  const { asha, bela } = await friends();
  await postsPhoto(asha);
  await loads(bela);
  const [{ id }, media] = [firstOf(bela), mediaOf(bela)];
  const download = () => bela.phone.app.downloadStoryMedia(id, media);
  // Kills the app at a later step in each round, until the download finishes before the step is
  // reached. That last round ends the loop.
  for (let step = 1, hasDied = true; hasDied; step += 2) {
    hasDied = await bela.phone.diesAt(step, download);
    await bela.restarts();
    const file = bela.phone.app.fileAt(await download());
    expect(file.size).toBe(PHOTO.length);
    // Removes the finished file, so that the next round has to download again.
    await file.delete();
  }
});

test('a story that is deleted during a download or a load does not come back', async () => {
  const { asha, bela } = await friends();
  await postsPhoto(asha);
  await watches(bela);
  // Both requests reach the server before the deletion, but their answers arrive after it. These
  // late answers are what could bring the story back.
  const line = holdsAnswers(/object\/sign.*token|rest\/v1\/stories/);
  bela.phone.setNetwork(line.network);
  const [download, load] = [opensPhoto(bela), loads(bela)];
  // Wait until both answers are held. A deletion before that would only test requests that start
  // too late.
  await expect.poll(line.held).toBe(2);
  await storiesOf(asha).deleteStory(firstOf(asha).id);
  // Without texts, this waits for an empty list. The live update must get through while the two
  // answers are still held.
  await sees(bela);
  await expect.poll(async () => (await keptBy(bela)).payloads).toBe(0);

  line.release();
  await expect(download).rejects.toThrow('This story is no longer available.');
  expect([await load, filesOf(bela)]).toEqual([[], []]);
});

test('a load that ends after switching accounts shows nothing to the new account', async () => {
  const { asha, bela, chandra } = await friends();
  await storiesOf(asha).setPrivacy({ audience: 'only' });
  await storiesOf(asha).setPrivacy({ list: 'onlyUserIds', userId: bela.id, isIn: true });
  // Gives bela a setting of her own, so that the last check would notice if it passed to the next
  // account.
  await storiesOf(bela).setMuted(asha.id, true);
  await posts(asha, 'For Bela');
  await loads(bela);
  const line = holdsAnswers(/rest\/v1\/stories/);
  bela.phone.setNetwork(line.network);
  const load = loads(bela);
  await expect.poll(line.held).toBe(1);

  await bela.account.logout();
  await bela.account.login(chandra.email, chandra.password);
  line.release();
  await load;
  // This is now chandra's account on bela's phone. `loaded` must stay false, because the load that
  // ended was not hers.
  expect(storiesOf(bela)).toMatchObject({
    stories: [],
    loaded: false,
    privacy: { mutedUserIds: [] },
  });
});

test('a person who was excluded while offline stays excluded after a restart and on a new device', async () => {
  const { asha, bela, chandra } = await friends();
  asha.phone.setNetwork(offline);
  // The calls fail, but the changes must be kept on the device as unsaved, or the restart would
  // lose them.
  for (const change of [{ audience: 'contacts_except' } as const, leavesOut(chandra)])
    await expect(storiesOf(asha).setPrivacy(change)).rejects.toThrow();
  asha.phone.network = online;
  await asha.restarts();
  await loads(asha);
  // Only bela is left. Two recipients would mean that the exclusion was lost.
  expect(await posts(asha, 'From the phone')).toBe(1);

  // The tablet could not load the audience, so it must neither post nor overwrite the settings.
  const tablet = await asha.takesTablet();
  tablet.phone.network = async (send) => {
    // The request does reach the backend, and only its answer is replaced by a failure.
    const answer = await send();
    return answer.url.includes('story_privacy') ? offline(send) : answer;
  };
  expectWarnings(/privacy sync failed/);
  await Promise.all([
    loads(tablet),
    expect(storiesOf(tablet).setMuted(bela.id, true)).rejects.toThrow(),
    expect(posts(tablet, 'Too early')).rejects.toThrow(),
  ]);
  tablet.phone.network = online;
  await posts(tablet, 'From the tablet');
  // "Too early" is missing because that post was refused before the settings were known.
  expect(await loads(bela)).toEqual(['From the phone', 'From the tablet']);

  // The phone is still running, and has loaded its settings before this change.
  await storiesOf(tablet).setPrivacy(leavesOut(bela));
  // Both contacts are excluded now. The phone gets 0 only if it takes over the tablet's change
  // before posting.
  expect(await posts(asha, 'To nobody')).toBe(0);
  expect(await loads(chandra)).toEqual([]);
});

test('quick changes of the audience are saved in order, so the last one applies', async () => {
  const { asha, bela, chandra } = await friends();
  // The first save hangs while two more are requested. If they ran side by side, an older one
  // could be applied last.
  const line = holdsAnswers(/story_privacy$/, 1);
  asha.phone.setNetwork(line.network);
  const saves = [storiesOf(asha).setPrivacy(leavesOut(bela))];
  await expect.poll(line.held).toBe(1);
  saves.push(storiesOf(asha).setPrivacy(leavesOut(chandra)));
  saves.push(storiesOf(asha).setPrivacy({ ...leavesOut(bela), isIn: false }));
  // Bela is added, then chandra, then bela is removed, which leaves chandra. The store shows this
  // before the backend has answered.
  await expect.poll(() => storiesOf(asha).privacy.exceptUserIds).toEqual([chandra.id]);
  line.release();
  await Promise.all(saves);
  const stored = await asha.phone.app.storyRepository.loadPrivacy();
  expect([stored.exceptUserIds, storiesOf(asha).unsaved]).toEqual([[chandra.id], []]);
});

test('stories and messages share a key chain, and reading one keeps the other readable', async () => {
  const { asha, bela, chat } = await friends();
  const { cryptoManager, keyDirectory, requireSession } = asha.phone.app;
  const devices = await keyDirectory.getConversationRecipients(chat);
  const senderDeviceId = requireSession().deviceId;
  // Encrypts without sending, so each call uses up a key for a message that bela will never get.
  // Two runs of 550 leave gaps of 1100 keys in all.
  const writesWhatExpires = async (count: number) => {
    for (let at = 0; at < count; at++) {
      const context = { conversationId: chat, messageId: `${at}`, senderDeviceId };
      await cryptoManager.encryptMessage(asha.id, 'gone', context, devices);
    }
  };
  // Everything below is written while the app is closed, so bela has to catch up with stories and
  // messages together.
  bela.phone.kill();
  await posts(asha, 'Before');
  await asha.sends(chat, 'Still there?');
  for (const text of ['Between', 'After']) {
    await writesWhatExpires(550);
    await posts(asha, text);
  }

  await bela.restarts();
  // The stories are read first, although the chat message was written between them. Going past it
  // must not drop its key.
  expect(await loads(bela)).toEqual(['Before', 'Between', 'After']);
  await bela.opens(chat);
  await bela.sees(chat, 'Still there?');
});

test("a story is not posted if a recipient's key has changed, and not shown if the server has altered it", async () => {
  const { asha, bela } = await friends();
  // Builds a network that changes the text of answers from matching addresses and keeps their
  // status and headers. Other answers pass unchanged.
  const forges =
    (address: string, from: RegExp, to: string): Network =>
    async (send) => {
      const answer = await send();
      if (!answer.url.includes(address)) return answer;
      return new Response((await answer.text()).replace(from, to), answer);
    };
  // This post succeeds with the real keys, so the altered ones below differ from what asha's
  // device has already used.
  await postsPhoto(asha);
  asha.phone.network = forges('audience_devices', /(identity_public_key" ?: ?")...../g, '$1AAAAA');
  await expect(posts(asha, 'Secret')).rejects.toThrow('changed unexpectedly');

  // Changes the media path in the row. The path inside the encrypted payload stays the same, so
  // the two no longer match.
  bela.phone.network = forges('/stories', /\.bin/, '.other');
  expect(await loads(bela)).toEqual(["This story couldn't be decrypted."]);
  bela.phone.network = online;
  // The failed attempt must not use up the story, so the same story opens once the answers are
  // genuine again.
  expect(await loads(bela)).toEqual(['image']);
});

/** Moves the clock that people can set, and also the one that they cannot. */
function letTimePass({ phone }: Person, ms: number) {
  phone.clockAheadMs += ms;
  // Taken before the spy is installed, because the replacement would otherwise call itself without
  // end.
  const { now } = performance;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now.call(performance) + ms);
  onTestFinished(() => clock.mockRestore());
}

/** Long enough to be encrypted in two pieces. */
const PHOTO = 'a photo '.repeat(70_000);

/**
 * Asha and each of the others start a chat with one another, which makes both her contacts. A
 * story to all of them therefore has 2 recipients.
 */
async function friends() {
  const [asha, bela, chandra] = await people('asha', 'bela', 'chandra');
  const chat = await asha.startsChat(bela);
  await asha.startsChat(chandra);
  for (const other of [bela, chandra]) await other.startsChat(asha);
  await asha.chats.load();
  return { asha, bela, chandra, chat };
}

/**
 * Returns the state at this moment. Call it again after a change or a restart instead of keeping
 * the result.
 */
const storiesOf = (who: Person) => who.phone.app.useStoriesStore.getState();
const leavesOut = ({ id }: Person) => ({ list: 'exceptUserIds', userId: id, isIn: true }) as const;

/**
 * Resolves to the number of recipients, which the tests use to check the audience.
 */
const posts = (who: Person, text: string) =>
  storiesOf(who).post({ kind: 'text', text, bg: '#1F4E40', font: 'sans' });

async function postsWithoutAnswer(who: Person, text: string) {
  who.phone.network = async (send) => {
    const answer = await send();
    // Fails only after the server has answered, so the story is stored although the app sees a
    // network error.
    if (answer.url.endsWith('post_story')) throw new TypeError('fetch failed');
    return answer;
  };
  await expect(posts(who, text)).rejects.toBeDefined();
  who.phone.network = online;
}

async function postsPhoto(who: Person) {
  const file = who.phone.app.documentFolder.file('photo.jpg');
  await file.write(PHOTO);
  const media: PickedStoryMedia = { uri: file.uri, kind: 'image', mimeType: 'image/jpeg', size: 0 };
  await storiesOf(who).post({ kind: 'media', media });
}

const shownTo = (who: Person) =>
  storiesOf(who).stories.map(({ payload, error }) =>
    payload?.kind === 'text' ? payload.text : (payload?.kind ?? error),
  );

/**
 * Polls the store without loading. With no texts given, it waits until the list is empty.
 */
const sees = (who: Person, ...shown: string[]) => expect.poll(() => shownTo(who)).toEqual(shown);

async function loads(who: Person) {
  await storiesOf(who).load();
  return shownTo(who);
}

/** Keeps the stories up to date from now on, as if they were on the screen. */
async function watches(who: Person) {
  const isListening = () =>
    who.phone.app.supabase
      .getChannels()
      .some(({ topic, state }) => topic.includes('user:') && state === 'joined');
  // The channel must be joined before the first load, or a change between the two could be missed.
  await expect.poll(isListening).toBe(true);
  who.phone.app.startStoriesLive();
  await loads(who);
}

/**
 * Takes the oldest story, because the newest comes last. The error of the store is part of the
 * message, since a failed load also leaves the list empty.
 */
function firstOf(who: Person): StoryRecord {
  const [story] = storiesOf(who).stories;
  if (!story) throw new Error(`${who.name} has no story: ${storiesOf(who).error}`);
  return story;
}

function mediaOf(who: Person) {
  const { payload } = firstOf(who);
  if (!payload || payload.kind === 'text') throw new Error('This is no photo.');
  return payload.media;
}

const opensPhoto = (who: Person) => who.phone.app.downloadStoryMedia(firstOf(who).id, mediaOf(who));

function filesOf(who: Person) {
  const folder = path.join(who.phone.folder, 'cache/halu-stories');
  // The folder may not exist before the first download, and reading it would then throw.
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { recursive: true, withFileTypes: true }).filter((one) =>
    one.isFile(),
  );
}

/**
 * Counts what is left of stories in all three places: the store in memory, the cached files and
 * the decrypted copies in the database.
 */
async function keptBy(who: Person) {
  const database = await who.phone.app.databaseService.db();
  const payloads = await database.all("SELECT k FROM halu_ratchet_kv WHERE k GLOB 'story:*'");
  const { stories } = storiesOf(who);
  return { stories: stories.length, files: filesOf(who).length, payloads: payloads.length };
}
