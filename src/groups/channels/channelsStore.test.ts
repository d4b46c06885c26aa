/*
 * Runs the channels store against a backend with two simulated people, each with their own app and
 * network. Most tests start from `weather`, where one person creates a channel and opens it. They
 * then delay, lose or refuse responses by replacing a phone's `network`, and compare what the
 * store shows with what the backend has stored. Where an update arrives by itself, the test polls
 * for it.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { holdsAnswers, online, refuses } from '../../../test/network.ts';
import { type Person, person } from '../../../test/person.ts';

/**
 * Reads the state anew on each call, because a state taken earlier would not show later changes.
 */
const store = ({ phone }: Person) => phone.app.useChannelsStore.getState();

async function weather(visibility: 'public' | 'private' = 'public') {
  const [asha, bela] = await Promise.all([person('asha'), person('bela')]);
  // Eight characters of a random UUID fit the handle pattern and keep the channels of different
  // tests apart.
  const id = await asha.phone.app.channelRepository.create({
    name: 'Weather',
    handle: randomUUID().slice(0, 8),
    description: null,
    visibility,
  });
  // The owner's feed exists from here on. The second person has to open the channel first.
  await store(asha).open(id);
  const feed = (who: Person) => store(who).feeds[id];
  const postOf = (who: Person, body: string) => {
    const post = feed(who)?.posts.find((each) => each.body === body);
    if (!post) throw new Error(`${who.name} does not see "${body}"`);
    return post;
  };
  const bodies = (who: Person) => feed(who)?.posts.map(({ body }) => body);
  return {
    asha,
    bela,
    id,
    feed,
    postOf,
    bodies,
    publish: (body: string) => store(asha).publish(id, { id: randomUUID(), body, image: null }),
  };
}

test('older posts load in pages, and reopening a channel removes deleted posts from all pages', async () => {
  const { asha, bela, id, feed, postOf, bodies, publish } = await weather();
  // Two full pages of 30 and five more posts. They are published one after another, so their times
  // follow their numbers.
  const written = Array.from({ length: 65 }, (_, number) => `${number}`);
  for (const body of written) await publish(body);
  await store(bela).open(id);
  await store(bela).loadOlder(id);
  expect(bodies(bela)).toHaveLength(60);

  await expect(store(bela).deletePost(postOf(bela, '64'))).rejects.toThrow('may not delete');
  // The loaded posts run from "64" down to "5", so "64" is on the first page and "10" on the
  // second.
  for (const body of ['64', '10']) await store(asha).deletePost(postOf(bela, body));
  await publish('new');
  await store(bela).open(id);
  await store(bela).loadOlder(id);
  const kept = written.filter((body) => !['64', '10'].includes(body));
  // 65 posts minus two plus one leaves 64, without gaps or repeats.
  expect(bodies(bela)).toEqual(['new', ...kept.reverse()]);
  expect(feed(bela)?.hasMore).toBe(false);
});

test('a late response does not restore a deleted post or remove a new one', async () => {
  const { asha, id, postOf, bodies, publish } = await weather();
  await publish('Rain');
  // Holds the two answers that `open` waits for. The deletion and the new post below still get
  // through.
  const line = holdsAnswers(/./, 2);
  asha.phone.network = line.network;
  const opening = store(asha).open(id);
  // Both answers must exist before the deletion, or they would not be outdated.
  await expect.poll(line.held).toBe(2);
  await store(asha).deletePost(postOf(asha, 'Rain'));
  await publish('Sun');
  line.release();
  await opening;
  expect(bodies(asha)).toEqual(['Sun']);
});

test('a post is stored only once if the first response was lost and the app retries', async () => {
  const { asha, id, bodies } = await weather();
  const post = { id: randomUUID(), body: 'Rain', image: null };
  // The request reaches the server and is carried out, and only then does the phone see a network
  // error.
  asha.phone.network = (send) => send().then(() => Promise.reject(new TypeError('fetch failed')));
  await expect(store(asha).publish(id, post)).rejects.toBeDefined();
  asha.phone.network = online;
  // The same id makes the backend report an existing row, and the repository then returns the
  // stored post.
  await store(asha).publish(id, post);
  await store(asha).open(id);
  expect(bodies(asha)).toEqual(['Rain']);
});

test('following, muting and reacting show at once and are undone if the server refuses, even after two quick taps', async () => {
  const { bela, id, feed, postOf, publish } = await weather();
  await publish('Rain');
  await store(bela).open(id);
  const { follow, unfollow, setMuted, react } = store(bela);
  const post = postOf(bela, 'Rain');

  // Starts all taps while the server refuses, and checks that the feed changes at once and ends up
  // exactly as before.
  async function goesBack(...taps: (() => Promise<void>)[]) {
    const before = feed(bela);
    bela.phone.network = refuses(403);
    const outcomes = Promise.allSettled(taps.map((tap) => tap()));
    // Runs before anything is awaited, so the change can't come from a response.
    expect(feed(bela)).not.toEqual(before);
    expect((await outcomes).map(({ status }) => status)).not.toContain('fulfilled');
    expect(feed(bela)).toEqual(before);
    bela.phone.network = online;
  }
  await goesBack(() => follow(id));
  await follow(id);
  await goesBack(() => setMuted(id, true));
  await setMuted(id, true);
  await goesBack(() => unfollow(id));
  // Undoing the second tap must not bring back the first one's reaction, which was refused as
  // well.
  await goesBack(
    () => react(post, '👍'),
    () => react(post, '❤️'),
  );
  // Three quick taps leave one reaction, the last.
  await Promise.all(['👍', '👍', '🙏'].map((emoji) => react(post, emoji)));

  const shown = feed(bela);
  expect(shown).toMatchObject({
    channel: { followerCount: 2, muted: true },
    posts: [{ myReaction: '🙏', reactionCounts: { '🙏': 1 } }],
  });
  // Reopening loads the backend's state, which must equal what the taps had already shown.
  await store(bela).open(id);
  expect(feed(bela)).toEqual(shown);
});

test('following a channel adds it to the list "Following", and unfollowing removes it', async () => {
  const { asha, bela, id } = await weather();
  // Returns a function, so that `poll` can read the list repeatedly.
  const mine = (who: Person) => () => store(who).mine?.map((channel) => channel.id);
  await Promise.all([store(asha).loadMine(), store(bela).open(id)]);
  await store(bela).follow(id);
  // This person never called `loadMine`, and the channel may appear only after `follow` has
  // resolved.
  await expect.poll(mine(bela)).toEqual([id]);
  await store(bela).unfollow(id);
  expect(mine(bela)()).toEqual([]);
  // Owners who unfollow their own channel keep it in the list.
  await store(asha).unfollow(id);
  expect(mine(asha)()).toEqual([id]);
});

test('following a channel while it loads is kept, and shows that another device has muted it', async () => {
  const { bela, id, feed } = await weather();
  await store(bela).open(id);
  // Calling the repository directly bypasses the store, just as a change from another device
  // would.
  await bela.phone.app.channelRepository.follow(id);
  await bela.phone.app.channelRepository.setMuted(id, true);

  const line = holdsAnswers(/./, 2);
  bela.phone.network = line.network;
  const opening = store(bela).open(id);
  // The held answers still say that the channel is followed and muted. After the unfollowing
  // below, they are outdated and must not win.
  await expect.poll(line.held).toBe(2);
  await store(bela).follow(id);
  expect(feed(bela)?.channel).toMatchObject({ isFollowing: true, muted: true });
  await store(bela).unfollow(id);
  line.release();
  await opening;
  expect(feed(bela)?.channel).toMatchObject({ isFollowing: false, muted: false });
});

test('an open channel shows new posts and reactions at once, and is emptied when it becomes private', async () => {
  const { asha, bela, id, feed, postOf, bodies, publish } = await weather();
  bela.phone.app.watchChannel(id);
  // Waits for the empty feed, which is undefined until the channel has loaded.
  await expect.poll(() => bodies(bela)).toEqual([]);
  await publish('Rain');
  await expect.poll(() => bodies(bela)).toEqual(['Rain']);
  await store(asha).react(postOf(asha, 'Rain'), '😢');
  // The owner's reaction counts for everyone, but is not the reader's own.
  await expect
    .poll(() => postOf(bela, 'Rain'))
    .toMatchObject({ reactionCounts: { '😢': 1 }, myReaction: null });

  await store(asha).update(id, { visibility: 'private' });
  await expect.poll(() => feed(bela)).toMatchObject({ channel: null, posts: [] });
});

test('signing out empties the stores, and late responses do not fill them again', async () => {
  const { asha, id } = await weather('private');
  const { useChannelsStore, useGroupStore, useCommunitiesStore, communityRepository } =
    asha.phone.app;
  // Fills the other two stores, so that emptying them can be noticed.
  await useGroupStore.getState().load(await asha.startsGroup('Hikers'));
  await useCommunitiesStore.getState().open(await communityRepository.create('Valley', null));

  // Two answers belong to `open` and one to `loadMine`. Signing out must get through while they
  // are held.
  const line = holdsAnswers(/./, 3);
  asha.phone.network = line.network;
  const loading = Promise.all([store(asha).open(id), store(asha).loadMine()]);
  await expect.poll(line.held).toBe(3);
  await asha.account.logout();
  line.release();
  await loading;
  for (const each of [useChannelsStore, useGroupStore, useCommunitiesStore])
    expect(each.getState()).toEqual(each.getInitialState());
});

test('a picked image is refused if it is over 10 MB or cannot be displayed, and gets a supported type', async () => {
  const { phone } = await person('asha');
  // Puts a file description where the simulated picker finds it. Without a width, the image counts
  // as one that can't be displayed.
  const pick = (size: number, width?: number) => {
    const { uri } = phone.app.cacheFolder.file('picked');
    phone.values.set('picked file', JSON.stringify({ uri, size, width, mimeType: 'image/heic' }));
    return phone.app.pickPostImage();
  };
  // 10,485,760 bytes are exactly 10 × 1024 × 1024 and still allowed. One byte more is refused.
  expect(await pick(10_485_760, 40)).toMatchObject({ mimeType: 'image/jpeg' });
  await expect(pick(10_485_761, 40)).rejects.toThrow('too large');
  await expect(pick(10_485_760)).rejects.toThrow("can't be shown here");
});

test('whichever response is lost, posting a photo ends, and followers never get its metadata', async () => {
  const { asha, id } = await weather();
  const { channelRepository, cacheFolder } = asha.phone.app;
  const photo = cacheFolder.file('photo.jpg');
  // A JPEG start marker and a comment segment. Its length, 0x12 or 18, covers the two length bytes
  // and the 16 characters of the coordinates.
  const [start, metadata] = ['\xff\xd8', '\xff\xfe\0\x1212.97 N, 77.59 E'];
  const pixels = `\xff\xda\0\x02${'x'.repeat(100_000)}\xff\xd9`;
  await photo.write(Buffer.from(start + metadata + pixels, 'latin1'));
  const image = { uri: photo.uri, mimeType: 'image/jpeg' } as const;
  // Each call has a new id and so makes a separate post. The empty text is allowed because there
  // is an image.
  const posts = () => channelRepository.publish(id, { id: randomUUID(), body: '', image });
  let lost = 0;
  // Loses the first answer, then the second and so on, until a run has no answer left to lose. An
  // attempt that never settled would hang here.
  while (await asha.phone.losesAnswer(lost, () => posts().catch(() => {}))) lost++;
  // Announcing the image, getting the upload address, uploading and publishing make at least four
  // answers.
  expect(lost).toBeGreaterThan(3);
  const { mediaPath } = await posts();
  const address = await channelRepository.imageUrl(String(mediaPath));
  const stored = await (await fetch(String(address))).bytes();
  // Only the comment segment is gone, and all other bytes are unchanged.
  expect(Buffer.from(stored).toString('latin1')).toBe(start + pixels);
});
