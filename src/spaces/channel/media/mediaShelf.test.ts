/*
 * Checks the order, the limit and the handling of repeats in the recent and favourite media.
 */
import { expect, test } from 'vitest';
import type { SpaceMedia } from '../../model/spaceMedia';
import { useMediaShelf } from './mediaShelf';

/**
 * The address is the same for all, so only the width tells these GIFs apart.
 */
const gif = (width: number): SpaceMedia => ({
  kind: 'gif',
  width,
  height: 1,
  url: 'https://static.klipy.com/a.gif',
});

test('recent GIFs and favourites are listed once, newest first, and old recent ones are dropped', () => {
  const { addRecent, toggleFavorite } = useMediaShelf.getState();
  for (let width = 1; width <= 31; width++) addRecent(gif(width));
  addRecent(gif(29));
  // The second toggle of 1 removes it again, which leaves 3 before 2.
  for (const width of [1, 2, 1, 3]) toggleFavorite(gif(width));

  const { recentMedia, favorites } = useMediaShelf.getState();
  expect(recentMedia.slice(0, 4)).toEqual([29, 31, 30, 28].map(gif));
  expect(recentMedia.slice(29)).toEqual([gif(2)]);
  expect(favorites).toEqual([3, 2].map(gif));
});
