/*
 * Runs the real store against a local backend with seeded data, while sounds and the microphone
 * are mocked. Events of other people enter through `server`, and `hold` freezes a request so that
 * a test decides what happens before its response. Each test gets a new backend, but the store and
 * the preferences belong to their modules and outlive a test, so setup resets the preferences and
 * `teardown` ends the session. Timers are fake: nothing that waits for time goes on until a test
 * advances it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { clearAccountData, sayGoodbye } from '@/core/auth/signOutSteps';
import { watchMicrophoneLevel } from '@/platform/media/microphoneLevel';
import { playSound } from '@/platform/media/sounds';
import { seed } from '../backend/local/demo/seed';
import { createLocalSpacesBackend } from '../backend/local/localSpacesBackend';
import type { SpacesBackend } from '../backend/spacesBackend';
import { SpacesListeners } from '../backend/spacesEvents';
import { messageOf, type SpaceMessage } from '../model/message';
import { type VoiceState, voiceStateOf } from '../model/voice';
import { getPrefs } from './spacesPrefs';
import { myVoiceState, SIGNED_OUT } from './spacesState';
import { useSpacesStore } from './spacesStore';
import { spaceUserOf } from './startSpaces';

vi.mock('@/platform/media/sounds', () => ({ playSound: vi.fn(async () => {}) }));
vi.mock('@/platform/media/microphoneLevel', () => ({
  watchMicrophoneLevel: vi.fn(() => closeMicrophone),
}));
/**
 * The mocked microphone returns this as its stop function, so a call to it means that the store
 * closed the microphone.
 */
const closeMicrophone = vi.hoisted(() => vi.fn());

const ME = spaceUserOf({ id: 'me', email: 'asha@halu.test' });
/**
 * Call it anew for each check. A state object is immutable, so a result kept from before an event
 * still shows the old state.
 */
const store = useSpacesStore.getState;

/** The local backend. The test emits events of other people through `server`. */
let backend: SpacesBackend;
let server: SpacesListeners;
let [spaceId, general, room] = ['', '', ''];

// Fake timers come first, so that timers started by `init` are fake too. Call counts are cleared
// before `init`, and tests therefore count from a fresh start.
beforeEach(async () => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  getPrefs().reset();
  const local = createLocalSpacesBackend({ load: async (id) => seed(id), save() {} });
  const listeners = new SpacesListeners();
  // Events of the local backend and events emitted by a test take the same way to the store. The
  // backend is a copy of `local`, so replacing one of its operations leaves `local` as it is.
  local.subscribe((event) => listeners.emit(event));
  server = listeners;
  backend = { ...local, subscribe: (listener) => listeners.subscribe(listener) };
  await store().init(ME, () => backend);
  spaceId = store().spaceOrder[0] ?? '';
  // Ids are looked up by name after `init`, because the channels come from the loaded snapshot.
  const idOf = (wanted: string) =>
    store().data[spaceId]?.channels.find(({ name }) => name === wanted)?.id ?? '';
  [general, room] = [idOf('general'), idOf('Hangout')];
});
afterEach(() => store().teardown());

/** Makes the next call of an operation wait until the test resolves or rejects it. */
function hold<
  Name extends 'fetchMessages' | 'sendMessage' | 'getSnapshot' | 'listSpaces' | 'getReadStates',
>(name: Name) {
  const answer = Promise.withResolvers<Awaited<ReturnType<SpacesBackend[Name]>>>();
  const operation = backend[name];
  // The first call puts the real operation back, so only one call is held and a retry or a second
  // load reaches the local backend. The mock is returned as well, for checks of its arguments.
  const call = vi.fn(() => {
    backend[name] = operation;
    return answer.promise;
  });
  Object.assign(backend, { [name]: call });
  return { ...answer, call };
}

/** A message by somebody else. Higher numbers are later. */
const numbered = (number: number, fields?: Partial<SpaceMessage>) =>
  messageOf({
    id: `m${number}`,
    channelId: general,
    spaceId,
    authorId: 'bela',
    content: `${number}`,
    createdAt: new Date(number * 1000).toISOString(),
    ...fields,
  });
/**
 * For example, `range(100, 50)` gives m100 to m149, oldest first.
 */
const range = (first: number, count: number) =>
  Array.from({ length: count }, (_, index) => numbered(first + index));
const arrives = (message: SpaceMessage) => server.emit({ type: 'message.upsert', message });
const texts = () => store().messages[general]?.items.map(({ content }) => content) ?? [];
/**
 * The cast holds only after joining a voice channel. Before that the value is undefined.
 */
const myVoice = () => myVoiceState(store()) as VoiceState;
const sounds = () => vi.mocked(playSound).mock.calls.map(([name]) => name);

/**
 * The response is settled before the request starts, so the load finishes without further steps by
 * the test.
 */
async function opensWith(messages: SpaceMessage[]) {
  hold('fetchMessages').resolve(messages);
  await store().loadMessages(general);
}

describe('messages', () => {
  test('sending, receiving, editing and deleting while the first page loads leaves no duplicates or old versions', async () => {
    // Both requests stay open while events come in. The page will hold 100 to 149, so 149 arrives
    // twice, 150 is new, 148 has a newer text in its event, and 3 is older than the whole page.
    const [page, sending] = [hold('fetchMessages'), hold('sendMessage')];
    const loading = store().loadMessages(general);
    void store().sendMessage(general, 'waiting');
    for (const message of [
      numbered(149),
      numbered(150),
      numbered(148, { content: 'edited' }),
      numbered(3),
    ])
      arrives(message);
    server.emit({ type: 'message.remove', channelId: general, messageId: 'm147' });
    page.resolve(range(100, 50));
    await loading;
    // 3 is left out, since the list has to begin with the page's oldest message. 147 stays deleted
    // although the page contains it, 148 keeps its edited text, 149 appears once, and the unsent
    // message comes last.
    expect(texts()[0]).toBe('100');
    expect(texts().slice(-5)).toEqual(['146', 'edited', '149', '150', 'waiting']);

    // The event carries no nonce, so at first nothing but the response links it to the waiting
    // message. Afterwards one entry must remain for both.
    const stored = numbered(151, { content: 'stored' });
    arrives(stored);
    sending.resolve(stored);
    // Nobody awaits the send, so advancing by zero lets its pending promise steps run.
    await vi.advanceTimersByTimeAsync(0);
    expect(texts().slice(-2)).toEqual(['150', 'stored']);
  });

  test('a message that is deleted before its sender gets the response does not come back', async () => {
    await opensWith([]);
    const sending = hold('sendMessage');
    const sent = store().sendMessage(general, 'spam');
    // The order matters: the message is stored, then deleted, and only then does the sender's own
    // response arrive with the same id.
    const stored = numbered(1, { content: 'spam' });
    arrives(stored);
    server.emit({ type: 'message.remove', channelId: general, messageId: stored.id });
    sending.resolve(stored);
    await sent;
    expect(texts()).toEqual([]);
  });

  test('a message that has arrived as an event does not fail when the response is lost', async () => {
    await opensWith([]);
    const sending = hold('sendMessage');
    const sent = store().sendMessage(general, 'hello');
    // The waiting message uses its nonce as its id. An event with the same nonce can therefore
    // replace it before the response arrives.
    const nonce = store().messages[general]?.items[0]?.id;
    arrives(numbered(1, { authorId: ME.id, nonce, content: 'hello' }));
    expect(texts()).toEqual(['hello']);
    // The event has already proved that the message was stored, so the lost response must neither
    // mark it as failed nor show a toast.
    sending.reject(new Error(''));
    await sent;
    expect([texts(), store().toasts]).toEqual([['hello'], []]);
  });

  test('opening a channel loads it after a failed load, and after a message was sent there from outside', async () => {
    // This creates a page with a single message before the channel was ever opened. That page must
    // not pass for a loaded one.
    await store().sendMessage(general, 'from outside');
    hold('fetchMessages').reject(new Error(''));
    await store().loadMessages(general);
    expect(store().toasts).toMatchObject([{ kind: 'error', text: 'Could not load messages' }]);
    // Although `loaded` is true after the failure, the next call still has to request the
    // messages.
    expect(store().messages[general]).toMatchObject({ loaded: true, loading: false });

    await store().loadMessages(general);
    expect(texts().slice(4)).toEqual([expect.stringContaining('book tips'), 'from outside']);
    // Now a load has succeeded, so opening the channel again must not reach this held request.
    const { call } = hold('fetchMessages');
    await store().loadMessages(general);
    expect(call).not.toHaveBeenCalled();
  });

  test('a channel that stays open after a failed load retries by itself', async () => {
    hold('fetchMessages').reject(new Error(''));
    await store().loadMessages(general);
    // The held request was used up by the failure, so the automatic retry gets the seeded messages
    // from the local backend.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(texts()).toContainEqual(expect.stringContaining('book tips'));
  });

  test('a change to a message older than the loaded ones is not shown or counted, and paging skips nothing', async () => {
    await opensWith(range(100, 50));
    store().ack(general);
    // Message 3 is older than the page, which starts at 100. If it were put into the list, paging
    // would continue from m3 and skip everything between 3 and 100.
    arrives(numbered(3, { mentions: [ME.id] }));
    expect([store().readStates[general]?.mentionCount, sounds()]).toEqual([0, []]);

    const older = hold('fetchMessages');
    // The response holds 98, 99 and 100, so 100 overlaps with the loaded page and must appear
    // once. Three messages are fewer than the 50 requested, which means that there are no more.
    older.resolve(range(98, 3));
    await store().loadOlder(general);
    expect(older.call).toHaveBeenCalledWith(general, 'm100', 50);
    expect(texts().slice(0, 4)).toEqual(['98', '99', '100', '101']);
    expect(store().messages[general]?.hasMore).toBe(false);
  });

  test('a failed message stays in the list, and two retries send it once, with its nonce', async () => {
    await opensWith([]);
    const first = hold('sendMessage');
    first.reject(new Error(''));
    await store().sendMessage(general, 'hello');
    const [failed] = store().messages[general]?.items ?? [];
    expect(failed).toMatchObject({ failed: true, pending: false });

    const second = hold('sendMessage');
    // Both retries start before either finishes. Only the first call meets the held request;
    // another send would reach the local backend, which is why the list is checked too.
    const retries = [1, 2].map(() => store().retryMessage(general, failed?.id ?? ''));
    second.resolve(numbered(1, { content: 'hello' }));
    await Promise.all(retries);
    // Equal argument lists show one call each, with the same nonce in both.
    expect(second.call.mock.calls).toEqual(first.call.mock.calls);
    expect(store().messages[general]?.items).toMatchObject([{ id: 'm1' }]);
  });

  test('a mention counts once even if several events report it, and reading clears it with one request', () => {
    const ackChannel = vi.spyOn(backend, 'ackChannel');
    const mentions = () => store().readStates[general]?.mentionCount;
    // Turns a message into the event that only reports a channel's newest message, with the
    // message's id as `lastMessageId`.
    const bump = ({ id, ...message }: SpaceMessage) =>
      server.emit({ ...message, type: 'channel.bump', lastMessageId: id });
    // The second call finds nothing new to read, so it sends no request.
    store().ack(general);
    store().ack(general);
    expect(ackChannel).toHaveBeenCalledOnce();

    // Message 1 counts once despite three events. Message 2 mentions everyone and makes it two;
    // message 3 does the same but is suppressed by then. The person's own message 4 marks the
    // channel as read.
    for (const tell of [arrives, bump, arrives]) tell(numbered(1, { mentions: [ME.id] }));
    bump(numbered(2, { mentionEveryone: true }));
    getPrefs().set('suppressEveryone', true);
    bump(numbered(3, { mentionEveryone: true }));
    expect(mentions()).toBe(2);
    bump(numbered(4, { authorId: ME.id }));
    expect(store().readStates[general]).toMatchObject({ lastReadMessageId: 'm4', mentionCount: 0 });
  });

  test('a mention counts once, whether its event arrives before or after the response that counts it', async () => {
    const mentions = () => store().readStates[general]?.mentionCount;
    const reads = hold('getReadStates');
    const loading = store().reload();
    // Lets the reload get as far as its request for the read states before the mentions arrive.
    await vi.advanceTimersByTimeAsync(0);
    const mention = (number: number) => arrives(numbered(number, { mentions: [ME.id] }));
    for (const number of [2, 4]) mention(number);
    // The server's count of 3 covers everything up to message 3, so it includes mention 2 but not
    // mention 4. The total is 3 + 1 = 4.
    reads.resolve([{ channelId: general, mentionCount: 3, countedUntil: numbered(3).createdAt }]);
    await loading;
    expect(mentions()).toBe(4);
    // Repeats add nothing: 1 to 3 lie within the time that the server counted, and 4 is remembered
    // as counted on this device.
    for (const number of [1, 2, 3, 4]) mention(number);
    expect(mentions()).toBe(4);
    store().ack(general);
    // After reading, an old mention must not raise the count again, while the newer 5 does.
    mention(3);
    expect(mentions()).toBe(0);
    mention(5);
    expect(mentions()).toBe(1);
  });

  test('somebody is shown as typing until nine seconds after their last typing event', async () => {
    // The second event comes after 5 seconds and starts the nine seconds anew. Bela is thus still
    // shown 14 seconds after the first event, and gone 100 ms later.
    for (const wait of [5000, 9000]) {
      server.emit({ type: 'typing', channelId: general, userId: 'bela' });
      await vi.advanceTimersByTimeAsync(wait);
      expect(store().typing[general]).toHaveProperty('bela');
    }
    await vi.advanceTimersByTimeAsync(100);
    expect(store().typing[general]).toEqual({});
  });
});

describe('late responses', () => {
  test('a removed member sees a notice, and late responses do not bring the space back', async () => {
    // Taken before the request is held, to serve later as the response that comes too late.
    const snapshot = await backend.getSnapshot(spaceId);
    const [late, page] = [hold('getSnapshot'), hold('fetchMessages')];
    const work = [store().refreshSpace(spaceId), store().loadMessages(general)];
    server.emit({ type: 'member.remove', spaceId, userId: ME.id });
    late.resolve(snapshot);
    page.resolve(range(1, 2));
    await Promise.all(work);
    const { spaces, data, messages, activeSpaceId, toasts } = store();
    expect([spaces[spaceId], data[spaceId], messages, activeSpaceId]).toEqual([
      undefined,
      undefined,
      {},
      null,
    ]);
    expect(toasts).toMatchObject([{ kind: 'info', text: 'You were removed from this Space.' }]);
  });

  test('a space that gets many events while it loads is loaded once more, not once per event', async () => {
    const snapshot = await backend.getSnapshot(spaceId);
    store().teardown();
    const first = hold('getSnapshot');
    const starting = store().init(ME, () => backend);
    await vi.advanceTimersByTimeAsync(0);
    const { space } = snapshot;
    // The held request has been made by now, so this spy counts only the loads that follow it.
    const asked = vi.spyOn(backend, 'getSnapshot');
    asked.mockResolvedValue({ ...snapshot, space: { ...space, name: 'Newer' } });
    // Each of the 50 events asks for another load while the first is still open. They must merge
    // into one, whose result carries the name "Newer".
    for (let memberCount = 1; memberCount <= 50; memberCount++)
      server.emit({ type: 'space.upsert', space: { ...space, memberCount } });
    first.resolve(snapshot);
    await starting;
    expect(asked).toHaveBeenCalledTimes(1);
    await expect.poll(() => store().spaces[spaceId]?.name).toBe('Newer');
  });

  test('a space that is joined or renamed while all spaces reload keeps the change', async () => {
    const reads = hold('getReadStates');
    const loading = store().reload();
    await vi.advanceTimersByTimeAsync(0);
    // The space is created while the reload still waits for its read states, so finishing the
    // reload must not drop it. The second half checks the same for a rename.
    const { id } = await backend.createSpace({ name: 'New', mode: 'private', templateId: 'blank' });
    reads.resolve([]);
    await loading;
    expect(store().spaces[id]?.name).toBe('New');
    expect(store().spaceOrder).toContain(id);

    const again = hold('getReadStates');
    const reloading = store().reload();
    await vi.advanceTimersByTimeAsync(0);
    await backend.updateSpace(id, { name: 'Newer' });
    again.resolve([]);
    await reloading;
    expect(store().spaces[id]?.name).toBe('Newer');
  });

  test('a snapshot does not undo events that arrived during its request', async () => {
    const snapshot = await backend.getSnapshot(spaceId);
    const answer = hold('getSnapshot');
    const refreshing = store().refreshSpace(spaceId);
    const user = { id: 'bela', username: 'bela', displayName: 'Bela', status: 'offline' } as const;
    const member = { spaceId, userId: 'bela', roleIds: [], joinedAt: '' };
    // `loadSpace` collects both events during its request. Their order counts: the first reports
    // Bela as offline and the second as online, so applying them after the snapshot in the same
    // order ends with online.
    server.emit({ type: 'member.upsert', member, user });
    server.emit({ type: 'user.upsert', users: [{ id: 'bela', status: 'online' }] });
    answer.resolve(snapshot);
    await refreshing;
    expect(store().data[spaceId]?.members).toContainEqual(member);
    expect(store().users.bela?.status).toBe('online');
  });

  test('late responses for one account do not change the state of the next', async () => {
    const spaces = await backend.listSpaces();
    const [page, sending] = [hold('fetchMessages'), hold('sendMessage')];
    const work = [store().loadMessages(general), store().sendMessage(general, 'private')];
    store().teardown();
    const list = hold('listSpaces');
    // The copy makes this a different backend object, as it would be for another account. Its
    // start is still waiting for the list of spaces when the next account begins.
    work.push(store().init(ME, () => ({ ...backend })));
    await vi.advanceTimersByTimeAsync(0);

    await store().init({ ...ME, id: 'next' });
    const next = store();
    page.resolve(range(1, 2));
    sending.reject(new Error('Refused'));
    list.resolve(spaces);
    await Promise.all(work);
    // Compares identity, not content. Since each change creates a new state object, the same
    // object proves that the late responses changed nothing and showed no toast.
    expect(store()).toBe(next);
  });
});

describe('voice', () => {
  // Passes a level to the callback of the latest microphone watch, once per frame, and returns
  // whether the person's ring shows afterwards.
  const hear = (level: number, frames = 1) => {
    for (let frame = 0; frame < frames; frame++)
      vi.mocked(watchMicrophoneLevel).mock.lastCall?.[0](level);
    return store().speaking[ME.id] ?? false;
  };

  test('the ring shows speaking, stays during a pause, and never shows while muted', async () => {
    await store().joinVoice(room);
    expect(store().voiceNotice).toBe('Demo mode: voice is simulated.');
    // Level 18 is too quiet and 19 is enough. The ring survives 11 silent frames and goes out at
    // the twelfth, then returns with the next loud one.
    expect([hear(18), hear(19), hear(0, 11), hear(0), hear(19)]).toEqual([
      false,
      true,
      true,
      false,
      true,
    ]);
    await store().toggleDeafen();
    expect(hear(200)).toBe(false);
    // Unmuting while deafened lifts both, so the ring can show again.
    await store().toggleMute();
    expect(myVoiceState(store())).toMatchObject({ selfMute: false, selfDeaf: false });
    expect(hear(200)).toBe(true);
    getPrefs().set('inputMode', 'ptt');
    // With push-to-talk and no key held, even a loud level must not show the ring.
    store().setPushToTalk(false);
    expect(hear(200)).toBe(false);
    // Deafening, unmuting and changing the input mode all keep the microphone that joining opened.
    expect(watchMicrophoneLevel).toHaveBeenCalledOnce();
    expect(sounds()).toEqual(['join', 'deafen', 'unmute']);
  });

  test('a person muted by a moderator can deafen and undeafen themselves, and stays muted', async () => {
    await store().joinVoice(room);
    // Once the moderator's mute is set, undeafening clears `selfDeaf` but leaves `selfMute` on.
    await backend.moderateVoice(spaceId, ME.id, { serverMute: true });
    await store().toggleDeafen();
    expect(myVoice()).toMatchObject({ selfDeaf: true, selfMute: true });
    await store().toggleDeafen();
    expect(myVoice()).toMatchObject({ selfDeaf: false, selfMute: true });
  });

  test('a person who muted themselves before joining joins muted, and no microphone opens', async () => {
    // Outside a voice channel there is no voice state to change, so the choice has to last until
    // the join.
    await store().toggleMute();
    await store().joinVoice(room);
    expect(myVoiceState(store())?.selfMute).toBe(true);
    expect(watchMicrophoneLevel).not.toHaveBeenCalled();
  });

  test('sounds play when others join and leave, but not when they mute themselves', async () => {
    await store().joinVoice(room);
    const state = voiceStateOf({ userId: 'bela', spaceId, channelId: room, joinedAt: '' });
    // The first event is Bela's arrival. The second only changes the mute of somebody already
    // there, so it plays nothing.
    for (const selfMute of [false, true])
      server.emit({ type: 'voice.upsert', state: { ...state, selfMute } });
    server.emit({ ...state, type: 'voice.remove' });
    expect(sounds()).toEqual(['join', 'userJoin', 'userLeave']);
  });

  // The events are built inside functions because this table is evaluated before `beforeEach` has
  // set the ids.
  test.each([
    ['they are disconnected', () => server.emit({ ...myVoice(), type: 'voice.remove' })],
    [
      'the channel is deleted',
      () => server.emit({ type: 'channel.remove', spaceId, channelId: room }),
    ],
    ['they are kicked', () => server.emit({ type: 'member.remove', spaceId, userId: ME.id })],
  ])('the microphone closes when %s', async (_, happen) => {
    await store().joinVoice(room);
    // Nothing is awaited before the check, so the microphone has to close while the event is being
    // handled.
    happen();
    expect(closeMicrophone).toHaveBeenCalledOnce();
  });

  test('the microphone stays open when the event for leaving arrives after joining the channel again', async () => {
    await store().joinVoice(room);
    // The different `joinedAt` marks the event as the end of an earlier stay, so it must not end
    // the current one.
    server.emit({ ...myVoice(), type: 'voice.remove', joinedAt: 'earlier' });
    expect(closeMicrophone).not.toHaveBeenCalled();
    expect(myVoice().channelId).toBe(room);
  });

  test('with a media service, a notice says that voice channels carry no sound', async () => {
    const { joinVoice } = backend;
    // The join itself still happens in the local backend. The added `livekit` field alone changes
    // the notice and keeps the microphone closed.
    backend.joinVoice = async (channelId) => ({ ...(await joinVoice(channelId)), livekit: {} });
    await store().joinVoice(room);
    expect(store().voiceNotice).toMatch(/carry no sound/);
    expect(watchMicrophoneLevel).not.toHaveBeenCalled();
  });

  test('signing out leaves voice first, and clears everything about the person', async () => {
    // The emoji takes two UTF-16 units, which makes 129 in all. It has to be dropped whole, as
    // half of it would be a broken character. Others see an invisible person as offline.
    store().setMyStatus('invisible', `${'a'.repeat(127)}😀`);
    expect(store().users[ME.id]).toMatchObject({
      username: 'asha',
      status: 'offline',
      activity: 'a'.repeat(127),
    });
    await store().joinVoice(room);
    const [leaveVoice, dispose] = [vi.spyOn(backend, 'leaveVoice'), vi.spyOn(backend, 'dispose')];
    await sayGoodbye();
    await clearAccountData();
    // Leaving voice needs a backend that still works, so it must come before `dispose`.
    expect(leaveVoice).toHaveBeenCalledBefore(dispose);
    expect(closeMicrophone).toHaveBeenCalledOnce();
    // The store also holds its actions, so only the fields of `SIGNED_OUT` are compared.
    expect(store()).toEqual(expect.objectContaining(SIGNED_OUT));
  });
});

test('at most three toasts are shown, and errors stay longer', async () => {
  // A toast without a kind is an error. The fourth one pushes out the oldest, "a". After 2.6
  // seconds "b" and "d" are gone, while the error "c" lasts until some time before 4.2 seconds.
  for (const [text, kind] of [['a'], ['b', 'info'], ['c'], ['d', 'success']] as const)
    store().toast(text, kind);
  const shown = () =>
    store()
      .toasts.map(({ text }) => text)
      .join('');
  expect(shown()).toBe('bcd');
  await vi.advanceTimersByTimeAsync(2600);
  expect(shown()).toBe('c');
  await vi.advanceTimersByTimeAsync(1600);
  expect(shown()).toBe('');
});

test('a person who chose to be invisible is never announced as online at the start', async () => {
  const statusKey = `halu-spaces-prefs.${ME.id}`;
  thisDevice.values.set(statusKey, JSON.stringify({ myStatus: 'invisible' }));
  // Later imports create new modules, so the store and its preferences start as after a restart
  // and read the stored status. The account module is imported after this too, so that the new
  // store shares it.
  vi.resetModules();
  await (await import('@/core/auth/personalState')).showPersonalState(ME.id);
  const { keyValueStore } = await import('@/platform/storage/keyValueStore');
  const { getItem } = keyValueStore;
  // Delays only the stored status by 50 ms. A start that did not wait for it would see the
  // default, "online", and announce that.
  keyValueStore.getItem = async (key) => {
    if (key === statusKey) await new Promise((resolve) => setTimeout(resolve, 50));
    return getItem(key);
  };
  const fresh = (await import('./spacesStore')).useSpacesStore.getState;
  const setPresence = vi.spyOn(backend, 'setPresence');
  // Time has to advance alongside `init`, because the delay uses a fake timer and awaiting `init`
  // alone would never end.
  await Promise.all([fresh().init(ME, () => backend), vi.advanceTimersByTimeAsync(100)]);
  expect(setPresence.mock.calls).toEqual([['invisible', null]]);
});
