/*
 * Arranges results and advertisements into the rows of the list, without changing the arrays it
 * gets.
 */
import type { GifAd, GifItem } from './gifPage';

export type GifRow =
  { kind: 'gifs'; key: string; gifs: GifItem[] } | { kind: 'ad'; key: string; ad: GifAd };

/** Each advertisement has its own row, so the row before it may be short. */
export function buildRows(items: GifItem[], ads: GifAd[], columns = 2): GifRow[] {
  const rows: GifRow[] = [];
  const waiting = [...ads].sort((a, b) => a.index - b.index);
  let gifs: GifItem[] = [];

  function closeRow() {
    if (gifs.length > 0) rows.push({ kind: 'gifs', key: gifs.map(({ id }) => id).join('|'), gifs });
    gifs = [];
  }

  items.forEach((item, place) => {
    // With two columns and an advertisement at index 1, the GIFs a, b and c become [a], the
    // advertisement and [b, c]. One whose index is items.length waits until more results follow.
    while (waiting[0] && waiting[0].index <= place) {
      closeRow();
      const [ad] = waiting.splice(0, 1);
      if (ad) rows.push({ kind: 'ad', key: ad.key, ad });
    }
    gifs.push(item);
    if (gifs.length === columns) closeRow();
  });
  closeRow();
  return rows;
}
