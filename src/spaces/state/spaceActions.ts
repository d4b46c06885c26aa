/*
 * Provides the store's actions for opening and refreshing a space and for a few personal choices.
 * Opening a space records the choice, asks the backend to watch it, and loads it through
 * `refreshSpace` unless a snapshot is already there. Refreshes share one coalesced function per
 * backend and space, which runs `loadSpace`. That function collects events during its request and
 * passes them with the snapshot to `apply`, or leaves a failure to `tryAgain`, which gets a
 * callback into `refreshSpace`.
 */
import { coalesced } from '@/core/coalesced';
import type { SpacesBackend } from '../backend/spacesBackend';
import type { SpacesEvent } from '../backend/spacesEvents';
import { withNotificationSetting } from '../model/message';
import { apply } from './apply';
import { getPrefs } from './spacesPrefs';
import type { SpacesUiState } from './spacesState';
import type { SpaceActions, Store } from './storeShape';
import { tryAgain } from './tryAgain';
import { saveUiState } from './uiState';

/** Events that change what a snapshot holds. */
const PART_OF_SNAPSHOT = /^(space|channel|role|member|user|voice|stage)\.(upsert|remove|bump)$/;

/**
 * By space. A large space gets many events while it loads, and each would otherwise load it again.
 */
const refreshesByBackend = new WeakMap<SpacesBackend, Map<string, () => Promise<void>>>();

export function spaceActions(store: Store): SpaceActions {
  const { getState: get, setState: set } = store;

  // Saving comes after `set`, so `get()` already includes the change.
  function remember(change: Partial<SpacesUiState>) {
    set(change);
    saveUiState(get());
  }

  return {
    async openSpace(spaceId) {
      remember({ activeSpaceId: spaceId });
      if (!spaceId) return;
      get().backend?.watchSpace(spaceId);
      // An entry can exist from single events alone, so its `loaded` flag decides, not its
      // presence.
      if (!get().data[spaceId]?.loaded) await get().refreshSpace(spaceId);
    },

    async refreshSpace(spaceId) {
      const { backend } = get();
      if (!backend) return;
      const refreshes = refreshesByBackend.get(backend) ?? new Map<string, () => Promise<void>>();
      refreshesByBackend.set(backend, refreshes);
      // Kept in the map because calls can only merge if they share the same coalesced function.
      const refresh = refreshes.get(spaceId) ?? coalesced(() => loadSpace(store, backend, spaceId));
      refreshes.set(spaceId, refresh);
      await refresh();
    },

    setLastChannel(spaceId, channelId) {
      const { lastChannel } = get();
      if (lastChannel[spaceId] !== channelId)
        remember({ lastChannel: { ...lastChannel, [spaceId]: channelId } });
    },

    toggleCollapsed(categoryId) {
      const { collapsed } = get();
      remember({ collapsed: { ...collapsed, [categoryId]: !collapsed[categoryId] } });
    },

    async setNotification(setting) {
      set(({ notif }) => ({ notif: withNotificationSetting(notif, setting) }));
      await get().run((backend) => backend.setNotificationSetting(setting));
    },

    async applyDefaultNotify(spaceId) {
      const level = getPrefs().defaultNotify;
      if (level !== 'all')
        await get().setNotification({ spaceId, channelId: null, level, mutedUntil: null });
    },
  };
}

async function loadSpace(store: Store, backend: SpacesBackend, spaceId: string): Promise<void> {
  const { getState: get } = store;
  // Asked before the request and again after it, as the account can change or the space disappear
  // in between.
  const isUnwanted = () => get().backend !== backend || !get().spaces[spaceId];
  if (isUnwanted()) return;
  const meanwhile: SpacesEvent[] = [];
  // Listening starts before the request, so an event during it reaches `apply` along with the
  // snapshot.
  const stop = backend.subscribe(
    (event) => PART_OF_SNAPSHOT.test(event.type) && meanwhile.push(event),
  );
  try {
    const snapshot = await backend.getSnapshot(spaceId);
    if (!isUnwanted()) apply(store, { type: 'snapshot', snapshot, meanwhile });
  } catch (error) {
    if (isUnwanted()) return;
    console.warn('[Spaces] snapshot failed', error);
    tryAgain(store, spaceId, () => get().spaces[spaceId] && get().refreshSpace(spaceId));
  } finally {
    stop();
  }
}
