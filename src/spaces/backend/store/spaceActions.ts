/*
 * Provides the store's actions for opening a space, loading its snapshot and keeping small pieces
 * of view state, such as the last channel and the collapsed categories. Opening a space records it
 * as active, has the backend watch it, and asks for a snapshot unless its data is already loaded.
 * Events that arrive while a snapshot is on its way are collected and handed to `apply` along with
 * it. View state goes through `remember`, which saves it as well.
 */
import { withNotificationSetting } from '../../model/message';
import type { SpacesEvent } from '../spacesEvents';
import { getPrefs } from '../spacesPrefs';
import { apply } from './apply';
import type { SpacesUiState } from './spacesState';
import type { SpaceActions, Store } from './storeShape';
import { tryAgain } from './tryAgain';
import { saveUiState } from './uiState';

/** Events that change what a snapshot holds. */
const PART_OF_SNAPSHOT = /^(space|channel|role|member|user|voice|stage)\.(upsert|remove|bump)$/;

export function spaceActions(store: Store): SpaceActions {
  const { getState: get, setState: set } = store;
  /** Answers may overtake each other, so requests for snapshots are numbered. */
  let requests = 0;
  // The number of the newest request whose snapshot was applied, by space. If request 2 is
  // answered before request 1, 2 is stored here, and the late answer to 1 is dropped because 1 <
  // 2.
  const shownRequestBySpace = new Map<string, number>();

  function remember(change: Partial<SpacesUiState>) {
    set(change);
    saveUiState(get());
  }

  return {
    async openSpace(spaceId) {
      remember({ activeSpaceId: spaceId });
      if (!spaceId) return;
      get().backend?.watchSpace(spaceId);
      if (!get().data[spaceId]?.loaded) await get().refreshSpace(spaceId);
    },

    async refreshSpace(spaceId) {
      const { backend, spaces } = get();
      if (!backend) return;
      const request = ++requests;
      // `spaces` is the list from before the request. A space that was in it and is gone now must
      // not come back through a late answer, while one that wasn't listed yet is still accepted.
      const isUnwanted = () =>
        get().backend !== backend || (spaces[spaceId] && !get().spaces[spaceId]);
      const meanwhile: SpacesEvent[] = [];
      // Subscribes before the request goes out, so that no event falls between the two.
      const stop = backend.subscribe(
        (event) => PART_OF_SNAPSHOT.test(event.type) && meanwhile.push(event),
      );
      try {
        const snapshot = await backend.getSnapshot(spaceId);
        if (isUnwanted() || request < (shownRequestBySpace.get(spaceId) ?? 0)) return;
        shownRequestBySpace.set(spaceId, request);
        apply(store, { type: 'snapshot', snapshot, meanwhile });
      } catch (error) {
        if (isUnwanted()) return;
        console.warn('[Spaces] snapshot failed', error);
        tryAgain(store, spaceId, () => get().spaces[spaceId] && get().refreshSpace(spaceId));
      } finally {
        stop();
      }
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
      // The change above already shows while the backend is still working on it.
      await get().run((backend) => backend.setNotificationSetting(setting));
    },

    async applyDefaultNotify(spaceId) {
      const level = getPrefs().defaultNotify;
      if (level !== 'all')
        await get().setNotification({ spaceId, channelId: null, level, mutedUntil: null });
    },
  };
}
