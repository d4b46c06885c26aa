/*
 * Measures the requests and the processor time for posting a story to many people, and the
 * requests for loading many stories. One app plays both roles in turn: asha posts, then bela signs
 * in and loads what was posted for her. `requestsOf` counts requests by wrapping `fetch`, and the
 * time of a post is compared with that of the encryption alone. The setup partly writes straight
 * to the database, and its order matters, because bela must be left out before the large posts
 * begin.
 */
import { randomUUID } from 'node:crypto';
import { Database } from '../../dev-backend/database.ts';
import { PUBLIC_KEY } from '../../dev-backend/tokens.ts';
import { askService } from '../../test/askService';
import { type BenchRow, compareComputing } from '../../test/bench';

const PEOPLE = 250;
const STORIES = 200;
const PASSWORD = 'correct horse 7';
const DRAFT = { kind: 'text', text: 'The first rain.', bg: '#1F4E40', font: 'sans' } as const;

export async function bench(): Promise<BenchRow[]> {
  const { address, databaseUrl } = await askService('backend');
  // The app's modules are imported only after this. The address is known only at run time, and
  // static imports would run the modules before it is set.
  process.env.EXPO_PUBLIC_SUPABASE_URL = address;
  process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY = PUBLIC_KEY;
  const { useAuthStore } = await import('@/core/auth/authStore');
  const { requireSession } = await import('@/core/auth/session');
  const { cryptoManager } = await import('@/core/crypto/cryptoManager');
  const { keyDirectory } = await import('@/core/crypto/keyDirectory');
  const { useChatsStore } = await import('@/messages/list/chatsStore');
  const { conversationRepository } = await import('@/messages/list/conversationRepository');
  const { useStoriesStore } = await import('./storiesStore');
  const { storyContext } = await import('./storyEnvelope');
  const { storyRepository } = await import('./storyRepository');
  const { signUp, login, logout } = useAuthStore.getState();
  const { post, load } = useStoriesStore.getState();
  const server = new Database(databaseUrl);
  const sql = <Row>(text: string, values?: unknown[]) =>
    server.asOwner((query) => query<Row>(text, values));

  // Leaves the new account signed in, so the caller signs out before the next one. The random part
  // keeps usernames and emails different when the benchmark runs again on the same database.
  async function signsUp(displayName: string) {
    const username = `${displayName}_${randomUUID().slice(0, 8)}`;
    const email = `${username}@test.invalid`;
    await signUp({ email, password: PASSWORD, username, displayName });
    const session = requireSession();
    const keys = 'select from public.one_time_prekeys where device_id = $1';
    // Waits until the server has at least one one-time key of the device, so that nothing is
    // encrypted for it earlier. The query selects no columns, because the number of rows is
    // enough.
    while ((await sql(keys, [session.deviceId])).length === 0);
    return { ...session, email };
  }
  // Called after each post of the setup, so that 200 posts in a row don't add up in the person's
  // allowances.
  const refill = ({ userId }: { userId: string }) =>
    sql('delete from public.allowances where user_id = $1', [userId]);

  try {
    const bela = await signsUp('bela');
    await logout();
    const asha = await signsUp('asha');
    await conversationRepository.createDirectConversation(bela.userId);
    await sql(KNOW_EACH_OTHER, [asha.userId]);
    // These stories go through the repository to bela alone, so the audience settings play no part
    // yet.
    for (let made = 0; made < STORIES; made++) {
      await storyRepository.post(asha, crypto.randomUUID(), DRAFT, [bela.userId]);
      await refill(asha);
    }

    const others = (await sql<{ id: string }>(COPIES, [bela.deviceId, PEOPLE])).map(({ id }) => id);
    for (const id of others) await conversationRepository.createDirectConversation(id);
    // Repeated because the first run could not cover the conversations that were created since.
    await sql(KNOW_EACH_OTHER, [asha.userId]);
    await useChatsStore.getState().load({ sync: false });
    await useStoriesStore.getState().setPrivacy({ audience: 'contacts_except' });
    // Without this, bela would be recipient number 251 and the check in `postToAll` would throw.
    // She would also get the measured stories on top of her 200.
    await useStoriesStore
      .getState()
      .setPrivacy({ list: 'exceptUserIds', userId: bela.userId, isIn: true });
    const postToAll = async () => {
      if ((await post(DRAFT)) !== PEOPLE) throw new Error('Not everybody got the story.');
    };
    // Must come before the comparison, whose repeated posts would leave no first post to measure.
    const firstPost = await requestsOf(postToAll);
    const devices = await keyDirectory.getStoryRecipients(asha.userId, others);
    // The lower bound for a post: the same draft, encrypted for the same people, with no other
    // work.
    const encrypt = () => {
      const context = storyContext(asha.userId, randomUUID(), asha.deviceId);
      return cryptoManager.encryptMessage(asha.userId, JSON.stringify(DRAFT), context, devices);
    };
    // Sends real requests, but measures only processor time. How long responses take depends on the
    // connection, and the requests are counted above.
    const what = `post a story to ${PEOPLE} people: the processor time of the device`;
    const posting = await compareComputing(what, 1.5, encrypt, postToAll, 60);

    await logout();
    await login(bela.email, PASSWORD);
    await useChatsStore.getState().load();
    // The elements are evaluated in order, so the second load starts only when the first has
    // ended.
    const [firstLoad, nextLoad] = [await requestsOf(load), await requestsOf(load)];
    // An unreadable story is in the list too, but without a payload. Counting the whole list would
    // hide failed decryption.
    const read = useStoriesStore.getState().stories.filter(({ payload }) => payload);
    if (read.length !== STORIES) throw new Error(`Only ${read.length} stories were read.`);

    return [
      {
        what: `first story to ${PEOPLE} people: requests in a row`,
        count: firstPost.inARow,
        aim: 4,
      },
      posting,
      { what: `requests to load ${STORIES} stories`, count: firstLoad.all, aim: 10 },
      { what: 'requests to load them again', count: nextLoad.all, aim: 1 },
    ];
  } finally {
    await server.close();
  }
}

const KNOW_EACH_OTHER = `
  update public.conversation_members set has_taken_part = true where conversation_id in (
    select id from public.conversations where $1 = any (direct_pair)
  )`;

/**
 * Adds people whose devices all have the same published keys. Encrypting for them is as much work
 * as for real people.
 */
const COPIES = `
  with people as (
    insert into auth.users (email, email_confirmed_at)
    select gen_random_uuid() || '@test.invalid', now() from generate_series(1, $2) returning id
  ), copies as (
    insert into public.devices (user_id, identity_public_key)
    select people.id, identity_public_key from people, public.devices where devices.id = $1
    returning id
  ), keys as (
    insert into public.device_keys
    select copies.id, signing_public_key, identity_signature,
      signed_prekey_id, signed_prekey, signed_prekey_signature
    from copies, public.device_keys where device_id = $1
  )
  select id from people`;

/** Counts the requests of the work, and how many of them run one after another. */
async function requestsOf(work: () => Promise<unknown>) {
  const ask = globalThis.fetch;
  const counts = { all: 0, inARow: 0 };
  globalThis.fetch = async (...request) => {
    counts.all++;
    // A request comes one place after the longest chain that was answered before it started. Two
    // requests that start together both get place 1, and one that starts after their answers gets
    // place 2.
    const place = counts.inARow + 1;
    const answer = await ask(...request);
    // Keeps the maximum, because a slow request with place 1 may end after one with place 2 and
    // must not set the count back.
    counts.inARow = Math.max(counts.inARow, place);
    return answer;
  };
  await work();
  globalThis.fetch = ask;
  return counts;
}
