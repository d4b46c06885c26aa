import { create } from 'zustand';
import { knownPeople } from '@/contacts/people';
import { currentSession, isSignedIn, type SessionSnapshot } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { friendlyError, generateUUID } from '@/core/backend';
import { coalesced } from '@/core/coalesced';
import { isServerTimeKnown, serverNow } from '@/core/serverClock';
import { isPrivacyKnown, useSettingsStore } from '@/core/settings/settingsStore';
import { useChatsStore } from '@/messages/list/chatsStore';
import { loadOnce } from '@/platform/loadOnce';
import {
  DEFAULT_PRIVACY,
  type PrivacyChange,
  resolveAudience,
  withChanges,
} from './audience/audienceRules';
import {
  forgetOtherPayloads,
  forgetPayloads,
  readMemory,
  type StoryMemory,
  writeMemory,
} from './keptOnDevice';
import type { OnStage, StoryDraft } from './storyDraft';
import { isExpired } from './storyLifetime';
import { adoptPickedMedia, purgeStoryMediaCache } from './storyMedia';
import type { StoryRecord } from './storyRecord';
import { storyRepository } from './storyRepository';

interface Stories extends StoryMemory {
  /** The person's own stories and those of others. */
  stories: StoryRecord[];
  /** How many people have viewed each of the person's own stories, by story id. */
  viewCounts: Record<string, number>;
  isLoading: boolean;
  /** Whether a load has succeeded or failed. */
  loaded: boolean;
  /** Why the last load failed. */
  error: string | null;
}

interface StoriesState extends Stories {
  /** Never throws. Calls during a running load share it. */
  load(): Promise<void>;
  /** Loads again after a running load, which may have missed the latest changes. */
  reload(): Promise<void>;
  /** Returns the number of people who got the story. */
  post(draft: StoryDraft, onStage?: OnStage): Promise<number>;
  markSeen(story: StoryRecord): void;
  countView(storyId: string): void;
  setAllowReplies(storyId: string, allow: boolean): Promise<void>;
  deleteStory(storyId: string): Promise<void>;
  /** Removes stories with everything that this device has stored of them. Never throws. */
  removeLocal(...storyIds: string[]): Promise<void>;
  dropExpired(): Promise<void>;
  /**
   * Loads the changes of other devices, and saves the unsaved ones of this device. Never throws.
   */
  refreshPrivacy(): Promise<void>;
  /** Applies on this device at once, even if saving it in the backend fails. */
  setPrivacy(change: PrivacyChange): Promise<void>;
  setMuted(userId: string, muted: boolean): Promise<void>;
  reset(): void;
}

const EMPTY: Stories = {
  stories: [],
  viewCounts: {},
  seen: {},
  privacy: DEFAULT_PRIVACY,
  unsaved: [],
  isLoading: false,
  loaded: false,
  error: null,
};

export const useStoriesStore = create<StoriesState>()((set, get) => ({
  ...EMPTY,

  async load() {
    const account = currentAccount();
    if (!account) return;
    account.loading ??= loadStories(account).finally(() => {
      account.loading = undefined;
    });
    await account.loading;
  },

  async reload() {
    await currentAccount()?.loading;
    await get().load();
  },

  async post(draft, onStage) {
    const account = requireAccount();
    const { session } = account;
    if (session.isDemo) throw new Error('Stories need a connected account.');
    // Reload the settings before each post, because somebody may have been excluded on another
    // device.
    const chats = useChatsStore.getState();
    await Promise.all([account.syncPrivacy(), chats.isLoading && chats.load({ sync: false })]);
    if (!isCurrent(account)) throw new Error('Not signed in');

    const { id, recipients } = await postOnce(account, draft, onStage);
    account.lastTry = undefined;
    if (draft.kind === 'media' && isCurrent(account)) await adoptPickedMedia(draft.media, id);
    return recipients;
  },

  markSeen({ id, isOwn, expiresAt }) {
    const account = currentAccount();
    if (!account || isOwn || get().seen[id]) return;
    remember(account, ({ seen }) => ({ seen: { ...seen, [id]: expiresAt } })).catch(
      warnOf('seen mark'),
    );
    if (isPrivacyKnown() && useSettingsStore.getState().readReceipts)
      void storyRepository.markViewed(id);
  },

  countView(storyId) {
    const { stories, viewCounts } = get();
    if (stories.some(({ id, isOwn }) => isOwn && id === storyId))
      set({ viewCounts: { ...viewCounts, [storyId]: (viewCounts[storyId] ?? 0) + 1 } });
    // A pending count may or may not include this view, so count again.
    const account = currentAccount();
    if (account?.isCounting) void account.countViews();
  },

  async setAllowReplies(storyId, allowReplies) {
    await storyRepository.setReplies(storyId, allowReplies);
    set(({ stories }) => ({
      stories: stories.map((story) => (story.id === storyId ? { ...story, allowReplies } : story)),
    }));
  },

  async deleteStory(storyId) {
    await storyRepository.delete(storyId);
    await get().removeLocal(storyId);
  },

  async removeLocal(...storyIds) {
    const account = currentAccount();
    if (!account || storyIds.length === 0) return;
    for (const id of storyIds) account.goneIds.add(id);
    set(({ stories }) => ({ stories: stories.filter(({ id }) => !account.goneIds.has(id)) }));
    await forgetPayloads(account.session, storyIds).catch(warnOf('cache purge'));
    // Before the first load, it is unknown which files are still needed.
    if (isCurrent(account) && account.isKnown) await purgeFiles(account);
  },

  async dropExpired() {
    // With a wrong clock, stories would be deleted that have not expired.
    if (!isServerTimeKnown()) return;
    const expired = get().stories.filter(({ expiresAt }) => isExpired(expiresAt, serverNow()));
    await get().removeLocal(...idsOf(expired));
  },

  async refreshPrivacy() {
    const account = currentAccount();
    await account?.syncPrivacy().catch((error) => {
      if (isCurrent(account)) warnOf('privacy sync')(error);
    });
  },

  async setPrivacy(wanted) {
    const account = requireAccount();
    await remember(account, ({ privacy, unsaved }) => ({
      privacy: withChanges(privacy, [wanted]),
      unsaved: account.session.isDemo ? [] : [...unsaved, wanted],
    }));
    await account.syncPrivacy();
  },

  setMuted: (userId, isIn) => get().setPrivacy({ list: 'mutedUserIds', userId, isIn }),

  reset() {
    signedIn = undefined;
    set(EMPTY);
  },
}));

onSignedOut(() => useStoriesStore.getState().reset());

/** State of one sign-in. Results that arrive after signing out are dropped. */
interface Account {
  session: SessionSnapshot;
  /** Restores the stored state from this device, once. */
  restore(): Promise<void>;
  syncPrivacy(): Promise<void>;
  countViews(): Promise<void>;
  isCounting: boolean;
  loading?: Promise<void>;
  /** Whether a load has succeeded. */
  isKnown: boolean;
  /** Removed stories, which a load that started earlier must not restore. */
  goneIds: Set<string>;
  /** The last post, until the backend has confirmed it. */
  lastTry?: { id: string; draftJson: string };
}

let signedIn: Account | undefined;

function currentAccount(): Account | undefined {
  const session = currentSession();
  if (!session) return undefined;
  if (signedIn?.session.userId === session.userId) return signedIn;

  const account: Account = {
    session,
    restore: loadOnce(async () => {
      const memory = await readMemory(session.userId);
      change(account, () => memory);
    }),
    syncPrivacy: coalesced(() => syncPrivacy(account)),
    countViews: coalesced(() => countViews(account)),
    isCounting: false,
    isKnown: false,
    goneIds: new Set(),
  };
  signedIn = account;
  useStoriesStore.setState(EMPTY);
  return account;
}

function requireAccount(): Account {
  const account = currentAccount();
  if (!account) throw new Error('Not signed in');
  return account;
}

const isCurrent = (account: Account) => account === signedIn && isSignedIn(account.session.userId);

function change(account: Account, changes: (state: Stories) => Partial<Stories>): void {
  if (isCurrent(account)) useStoriesStore.setState(changes);
}

async function remember(account: Account, changes: (state: Stories) => Partial<StoryMemory>) {
  await account.restore();
  change(account, changes);
  if (isCurrent(account)) await writeMemory(account.session.userId, useStoriesStore.getState());
}

/**
 * Posts a draft. Retries keep its id, because an earlier try may have arrived, and only its
 * response was lost.
 */
async function postOnce(account: Account, draft: StoryDraft, onStage?: OnStage) {
  const { session, lastTry, goneIds } = account;
  const draftJson = JSON.stringify(draft);
  const isAgain = lastTry?.draftJson === draftJson && !goneIds.has(lastTry.id);
  const id = isAgain ? lastTry.id : generateUUID();
  account.lastTry = { id, draftJson };
  const contacts = knownPeople(useChatsStore.getState().conversations);
  const { privacy } = useStoriesStore.getState();
  const audience = resolveAudience(idsOf(contacts), privacy, session.userId);
  if (isAgain && (await storyRepository.exists(id))) {
    // The person may have excluded somebody since the first try.
    const reached = (await storyRepository.audience(id)).map(({ userId }) => userId);
    const leftOut = reached.filter((userId) => !audience.includes(userId));
    await storyRepository.hideFrom(id, leftOut);
    await useStoriesStore.getState().reload();
    return { id, recipients: reached.length - leftOut.length };
  }

  const { story, recipients } = await storyRepository.post(session, id, draft, audience, onStage);
  change(account, ({ stories }) => ({
    stories: [...stories.filter((one) => one.id !== id), story],
  }));
  return { id, recipients };
}

async function loadStories(account: Account): Promise<void> {
  const { session, goneIds } = account;
  if (session.isDemo) return change(account, () => ({ loaded: true }));
  change(account, () => ({ isLoading: true }));
  try {
    await account.restore();
    const { stories: before, unsaved, refreshPrivacy } = useStoriesStore.getState();
    const [fetched] = await Promise.all([
      storyRepository.fetchLive(session, before),
      (!account.isKnown || unsaved.length > 0) && refreshPrivacy(),
    ]);
    const accountedFor = new Set(idsOf([...before, ...fetched]));
    change(account, ({ stories }) => {
      const postedMeanwhile = stories.filter(({ id }) => !accountedFor.has(id));
      const live = [...fetched, ...postedMeanwhile].filter(({ id }) => !goneIds.has(id));
      return { stories: live, error: null, loaded: true };
    });
    account.isKnown = true;
    if (isCurrent(account)) await Promise.all([account.countViews(), tidyUp(account)]);
  } catch (error) {
    change(account, () => ({ error: friendlyError(error, "Couldn't load stories") }));
  }
  change(account, () => ({ isLoading: false, loaded: true }));
}

async function countViews(account: Account): Promise<void> {
  if (!useStoriesStore.getState().stories.some(({ isOwn }) => isOwn)) return;
  // If the request fails, the counts stay as they are.
  account.isCounting = true;
  const viewCounts = await storyRepository.viewCounts().catch(() => null);
  account.isCounting = false;
  if (viewCounts) change(account, () => ({ viewCounts }));
}

/** Deletes everything that this device has stored of stories that are gone. */
async function tidyUp(account: Account): Promise<void> {
  const { stories, seen } = useStoriesStore.getState();
  const isOver = (expiresAt: string) => isExpired(expiresAt, serverNow());
  await Promise.all([
    purgeFiles(account),
    forgetOtherPayloads(account.session, idsOf(stories)),
    Object.values(seen).some(isOver) &&
      remember(account, (state) => ({
        seen: Object.fromEntries(Object.entries(state.seen).filter(([, end]) => !isOver(end))),
      })),
  ]);
}

const purgeFiles = ({ session }: Account) =>
  purgeStoryMediaCache(session.userId, new Set(idsOf(useStoriesStore.getState().stories)));

/**
 * Applies this device's unsaved changes to the account's settings. Saving the device's whole copy
 * instead would undo changes of other devices.
 */
async function syncPrivacy(account: Account): Promise<void> {
  await account.restore();
  if (account.session.isDemo || !isCurrent(account)) return;
  const stored = await storyRepository.loadPrivacy();
  if (!isCurrent(account)) return;
  const { unsaved: sent } = useStoriesStore.getState();
  const saved = withChanges(stored, sent);
  if (sent.length > 0) await storyRepository.savePrivacy(account.session.userId, saved);
  await remember(account, ({ unsaved }) => {
    const later = unsaved.slice(sent.length);
    return { privacy: withChanges(saved, later), unsaved: later };
  });
}

const idsOf = (things: { id: string }[]) => things.map(({ id }) => id);

const warnOf = (what: string) => (error: Error) =>
  console.warn(`[stories] ${what} failed:`, error.message);
