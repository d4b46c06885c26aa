/*
 * Keeps the sticker lists of each account and saves them in the key-value storage. Changes go
 * through one helper that replaces the lists of a single account and leaves the others as they
 * are. Stickers are compared by key, not by object, because items read back from storage are new
 * objects.
 */
import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { type BundledSticker, stickerKey } from './stickerPacks';

export type StickerItem =
  | ({ kind: 'bundled' } & BundledSticker)
  /** Made from a photo or saved from a chat. The sticker's file has the same id. */
  | { kind: 'custom'; id: string; emoji?: string };

/** The stickers of an account, the newest first. */
export interface StickerLists {
  /**
   * Has each sticker once, with the last one used in front.
   */
  recents: StickerItem[];
  favourites: StickerItem[];
  custom: StickerItem[];
}

interface StickerState {
  /** Lists by user id. They are kept when an account signs out. */
  accounts: Record<string, StickerLists>;
  forUser(userId: string): StickerLists;
  addRecent(userId: string, item: StickerItem): void;
  toggleFavourite(userId: string, item: StickerItem): void;
  addCustom(userId: string, item: StickerItem): void;
  /** Removes a sticker from all lists. */
  removeCustom(userId: string, id: string): void;
}

export const MAX_RECENTS = 24;
export const MAX_CUSTOM = 120;

/**
 * Shared by all accounts without an entry. Returning the same object each time keeps selectors
 * that call forUser stable, so it must not be modified.
 */
const NO_STICKERS: StickerLists = { recents: [], favourites: [], custom: [] };

export const useStickerStore = create<StickerState>()(
  persist(
    (set, get) => {
      // Merges the lists that next returns over the present ones, so an action names only what it
      // changes. An account without an entry gets one here.
      const change = (userId: string, next: (lists: StickerLists) => Partial<StickerLists>) =>
        set(({ accounts }) => {
          const lists = accounts[userId] ?? NO_STICKERS;
          return { accounts: { ...accounts, [userId]: { ...lists, ...next(lists) } } };
        });

      return {
        accounts: {},
        forUser: (userId) => get().accounts[userId] ?? NO_STICKERS,

        // The old copy is taken out before the cut, so using a listed sticker again pushes none
        // out. A new one in a full list drops the 24th.
        addRecent: (userId, item) =>
          change(userId, ({ recents }) => ({
            recents: [item, ...without(recents, item)].slice(0, MAX_RECENTS),
          })),

        toggleFavourite: (userId, item) =>
          change(userId, ({ favourites }) => {
            const others = without(favourites, item);
            // A shorter list means that the filter found the sticker, so it is left out. Otherwise
            // it goes in front.
            const wasFavourite = others.length < favourites.length;
            return { favourites: wasFavourite ? others : [item, ...others] };
          }),

        // Doesn't look for duplicates, since the service gives each new sticker its own UUID.
        // Beyond 120, the oldest entry leaves this list.
        addCustom: (userId, item) =>
          change(userId, ({ custom }) => ({ custom: [item, ...custom].slice(0, MAX_CUSTOM) })),

        removeCustom(userId, id) {
          // An id is enough here, because the key of a custom sticker ignores the emoji.
          const item: StickerItem = { kind: 'custom', id };
          change(userId, ({ recents, favourites, custom }) => ({
            recents: without(recents, item),
            favourites: without(favourites, item),
            custom: without(custom, item),
          }));
        },
      };
    },
    {
      name: 'halu-stickers',
      storage: createJSONStorage(() => keyValueStore),
      // Functions can't be stored as JSON, so only the data is saved.
      partialize: ({ accounts }) => ({ accounts }),
    },
  ),
);

/** A key that is equal for two items with the same sticker. */
export const itemKey = (item: StickerItem): string =>
  item.kind === 'bundled' ? `b:${stickerKey(item)}` : `c:${item.id}`;

const without = (items: StickerItem[], item: StickerItem) =>
  items.filter((other) => itemKey(other) !== itemKey(item));
