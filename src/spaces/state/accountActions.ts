/*
 * Connects the Spaces store to a backend for one account, fills it with spaces, read states and
 * settings, and disconnects it again. After init has subscribed to events, start loads the
 * device's settings, connects the backend, announces the presence and calls load, which reload
 * uses again later. The backend object in the store identifies the session. After each wait, the
 * code compares it with its own and stops if another has taken its place.
 */
import { cutText } from '@/core/cutText';
import { STALE_SENDING_MS } from '@/core/sendingTimes';
import { serverNow } from '@/core/serverClock';
import { mayShowOnlineInSpaces, onPrivacyChange } from '@/core/settings/privacyService';
import { chooseBackend } from '../backend/chooseBackend';
import { failureText } from '../backend/refusals';
import type { SpacesBackend } from '../backend/spacesBackend';
import type { ReadState, SpaceMessage } from '../model/message';
import { MAX_CUSTOM_STATUS, type SpaceUser, shownStatus } from '../model/space';
import { apply } from './apply';
import { dropEngine } from './engineLink';
import { NO_PAGE, withMessage } from './messagePage';
import { getPrefs, prefsAreLoaded } from './spacesPrefs';
import { type CountedMention, findChannel, SIGNED_OUT } from './spacesState';
import type { AccountActions, Store } from './storeShape';
import { tryAgain } from './tryAgain';
import { loadUiState } from './uiState';
import { forgetUnsentIn, unsentIsLoaded, useUnsent } from './unsentStore';

export function accountActions(store: Store): AccountActions {
  const { getState: get, setState: set } = store;
  return {
    async init(me, makeBackend = chooseBackend) {
      // A second call for the same account keeps the running session. Another account ends it
      // first.
      if (get().backend && get().me?.id === me.id) return;
      get().teardown();
      const backend = makeBackend();
      set({ backend, me, users: { [me.id]: me } });
      // Subscribe before loading, so that events during the requests reach the store. The function
      // load then merges them with the responses.
      backend.subscribe((event) => apply(store, event));
      try {
        await start(store, backend, me);
      } catch (error) {
        if (get().backend !== backend) return;
        const failure = failureText(error, 'Failed to load Spaces');
        set({ failure });
        get().toast(failure);
        tryAgain(store, 'spaces', get().reload);
      }
      // This also runs after a failure that was shown above, because searches wait for `ready`.
      if (get().backend === backend) set({ ready: true });
    },

    async reload() {
      const { backend, spaceOrder, refreshSpace } = get();
      if (!backend) return;
      // The spaces refreshed here are passed to load, which then refreshes only the others. If a
      // and b are known and the list has a, b and c, load refreshes only c.
      try {
        // Refresh the known spaces without waiting for the list.
        await Promise.all([load(store, backend, spaceOrder), ...spaceOrder.map(refreshSpace)]);
        if (get().backend === backend) set({ failure: null });
      } catch (error) {
        if (get().backend !== backend) return;
        set({ failure: failureText(error, 'Failed to load Spaces') });
        tryAgain(store, 'spaces', get().reload);
      }
    },

    teardown() {
      // Both calls find what they have to end in the store, so they come before the signed-out
      // state is written.
      dropEngine(store);
      get().backend?.dispose();
      set(SIGNED_OUT);
    },

    setMyName(displayName) {
      const { backend, me, users } = get();
      if (!me || me.displayName === displayName) return;
      backend?.setMyName(displayName);
      const renamed = { ...me, displayName };
      set({ me: renamed, users: { ...users, [me.id]: { ...users[me.id], ...renamed } } });
    },

    setMyStatus(status, customStatus) {
      const prefs = getPrefs();
      prefs.set('myStatus', status);
      // Without a custom status, the stored one is kept. An empty text clears it.
      prefs.set('customStatus', cutText(customStatus ?? prefs.customStatus, MAX_CUSTOM_STATUS));
      showMyStatus(store);
    },
  };
}

/**
 * Announces the stored status and shows it in the store. The privacy setting wins: a person who
 * chose another status is announced as invisible while showing it is not allowed. The choice
 * itself stays in the settings, so it applies again as soon as the privacy setting allows it.
 */
function showMyStatus({ getState, setState }: Store): void {
  const { myStatus, customStatus } = getPrefs();
  const { backend, me, users } = getState();
  const status = mayShowOnlineInSpaces() ? myStatus : 'invisible';
  const activity = customStatus.trim() || null;
  backend?.setPresence(status, activity);
  if (!me) return;
  const shown = { ...me, status: shownStatus(status), activity };
  setState({ me: shown, users: { ...users, [me.id]: { ...users[me.id], ...shown } } });
}

async function start(store: Store, backend: SpacesBackend, me: SpaceUser): Promise<void> {
  const { getState: get, setState: set } = store;
  const isOver = () => get().backend !== backend;

  // Load the settings first. Otherwise a person who chose to be invisible is announced as online.
  const [uiState] = await Promise.all([loadUiState(me.id), prefsAreLoaded(), unsentIsLoaded()]);
  if (isOver()) return;
  set(uiState);
  const { messages: unsent } = useUnsent.getState();
  // Messages with photos are not shown as failed, because their photos were lost when the app
  // closed. Their text is put back into the text field.
  for (const message of unsent) if (message.attachments.length === 0) showUnsent(store, message);
  // The unsent messages are already in the store here, so they are shown even if connecting fails.
  await backend.init(me);
  if (isOver()) return;
  showMyStatus(store);
  // After the session has ended, the listener removes itself at the next privacy change.
  const stop = onPrivacyChange(() => (isOver() ? stop() : showMyStatus(store)));
  await load(store, backend);
  if (isOver()) return;

  // A channel that is not found counts as gone only when every listed space has loaded. Otherwise,
  // a space that failed to load would cost the person the unsent messages in it.
  if (get().spaceOrder.every((id) => get().data[id]?.loaded))
    forgetUnsentIn((channelId) => !findChannel(get(), channelId));
  // Only messages that were still being sent, and are recent enough, are sent again by themselves.
  // ISO times in the same format can be compared as text.
  const since = new Date(serverNow() - STALE_SENDING_MS).toISOString();
  for (const { id, channelId, pending, createdAt } of unsent)
    if (pending && createdAt > since) void get().retryMessage(channelId, id);
}

/**
 * The stored copy may still say pending, although nothing is sending it now. Each update builds on
 * the latest state, so several messages for one channel are all kept.
 */
function showUnsent({ setState }: Store, message: SpaceMessage): void {
  const { channelId } = message;
  const failed = { ...message, pending: false, failed: true };
  setState(({ messages }) => ({
    messages: { ...messages, [channelId]: withMessage(messages[channelId] ?? NO_PAGE, failed) },
  }));
}

/**
 * Loads the list of spaces, the read states and the notification settings, and merges them with
 * what events changed in the meantime. `refreshed` has the spaces that the caller refreshes
 * itself. It is empty at the start.
 */
async function load(store: Store, backend: SpacesBackend, refreshed: string[] = []): Promise<void> {
  const { getState: get, setState: set } = store;
  const isOver = () => get().backend !== backend;

  // Entries that are different objects after the requests were changed in the meantime.
  const { readStates: before, spaces: held, spaceOrder: known } = get();
  const [spaces, reads, notif] = await Promise.all([
    backend.listSpaces(),
    backend.getReadStates(),
    backend.getNotificationSettings(),
  ]);
  if (isOver()) return;
  // The person joined or left a space during the requests, so this list may be outdated.
  if (get().spaceOrder !== known) return load(store, backend, refreshed);
  // Channels that were read during the requests keep their zero, even if the server still answers
  // with 3 mentions. Channels without an earlier read state are left to the server's answer.
  const readMeanwhile = Object.values(get().readStates).filter(
    (read) => read !== before[read.channelId] && read.mentionCount === 0 && before[read.channelId],
  );
  const mentions = get().countedMentions;
  // The order matters, because Object.fromEntries keeps the last entry of a channel. For the same
  // reason, the changed spaces come after the list below.
  const readStates = [...reads.map((read) => withLaterMentions(read, mentions)), ...readMeanwhile];
  const spaceOrder = spaces.map(({ id }) => id);
  // Spaces that changed by event during the requests are newer than the list.
  const heard = Object.entries(get().spaces).filter(([id, space]) => space !== held[id]);
  set({
    spaces: Object.fromEntries([...spaces.map((space) => [space.id, space] as const), ...heard]),
    spaceOrder,
    readStates: Object.fromEntries(readStates.map((read) => [read.channelId, read])),
    countedUntil: Object.fromEntries(
      reads.map(({ channelId, countedUntil = '' }) => [channelId, countedUntil]),
    ),
    notif,
  });

  await Promise.all(spaceOrder.filter((id) => !refreshed.includes(id)).map(get().refreshSpace));
  if (isOver()) return;
  // Only open the first space at the start. Later, it is the person's choice to have none open.
  if (refreshed.length > 0) return;
  // The open space stays open if it still exists. Otherwise the first one opens, or none if the
  // list is empty.
  set(({ spaces, spaceOrder, activeSpaceId }) => ({
    activeSpaceId: activeSpaceId && spaces[activeSpaceId] ? activeSpaceId : (spaceOrder[0] ?? null),
  }));
}

/**
 * Adds mentions whose events arrived before this response, but which the server had not counted
 * yet.
 */
function withLaterMentions(read: ReadState, mentions: CountedMention[]): ReadState {
  const { channelId, countedUntil, mentionCount } = read;
  // Without this time, nobody can tell which mentions the server has counted, so its number stays.
  if (!countedUntil) return read;
  // If the server counted 2 mentions until 10:00, and events brought mentions of 09:59 and 10:01,
  // only the second is added, which makes 3.
  const later = mentions.filter(
    (mention) => mention.channelId === channelId && mention.createdAt > countedUntil,
  );
  return { ...read, mentionCount: mentionCount + later.length };
}
