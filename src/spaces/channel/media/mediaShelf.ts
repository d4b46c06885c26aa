/*
 * Holds a person's favorite media, recent media and recent emoji in one zustand store. The actions
 * build new lists with the newest entry in front and cut them to LIMITS, so the oldest entries
 * drop out first. Media are compared by mediaToken, not by object identity.
 */
import { create } from 'zustand';
import { keepPerAccount } from '@/core/auth/personalState';
import { mediaToken, type SpaceMedia } from '../../model/spaceMedia';

const LIMITS = { favorites: 200, recentMedia: 30, recentEmoji: 32 };

/** All lists are sorted from newest to oldest. */
interface MediaShelf {
  favorites: SpaceMedia[];
  recentMedia: SpaceMedia[];
  recentEmoji: string[];
  isFavorite(media: SpaceMedia): boolean;
  toggleFavorite(media: SpaceMedia): void;
  addRecent(media: SpaceMedia): void;
  addRecentEmoji(emoji: string): void;
}

export const useMediaShelf = create<MediaShelf>()((set, get) => ({
  favorites: [],
  recentMedia: [],
  recentEmoji: [],
  // Reads the list through get, so it gives the current answer but does not subscribe a component
  // to later changes.
  isFavorite: (media) => get().favorites.some(isSameAs(media)),
  toggleFavorite: (media) =>
    set(({ favorites, isFavorite }) => ({
      favorites: isFavorite(media)
        ? without(favorites, media)
        : [media, ...favorites].slice(0, LIMITS.favorites),
    })),
  addRecent: (media) =>
    set(({ recentMedia }) => ({
      recentMedia: [media, ...without(recentMedia, media)].slice(0, LIMITS.recentMedia),
    })),
  // A Set keeps the first of two equal entries, so adding b to [a, b] gives [b, a].
  addRecentEmoji: (emoji) =>
    set(({ recentEmoji }) => ({
      recentEmoji: [...new Set([emoji, ...recentEmoji])].slice(0, LIMITS.recentEmoji),
    })),
}));

keepPerAccount(useMediaShelf, 'halu-spaces-media-shelf', [
  'favorites',
  'recentMedia',
  'recentEmoji',
]);

const isSameAs = (media: SpaceMedia) => (other: SpaceMedia) =>
  mediaToken(other) === mediaToken(media);
const without = (list: SpaceMedia[], media: SpaceMedia) =>
  list.filter((other) => !isSameAs(media)(other));
