/*
 * Talks to KLIPY and turns its answers into the common form. One list from the service mixes GIFs
 * and ads, and `find` splits it: ads keep their HTML and a position, the other items go through
 * `toResult` to `withFiles`. Sharing and searching send the same customer id.
 */
import { type AdPlace, ask, type Kind, type Media, type Provider, withFiles } from './provider.ts';

interface Item {
  type?: 'gif' | 'sticker' | 'ad';
  id: number;
  slug: string;
  title?: string;
  file: Record<string, Record<string, Media | undefined> | undefined>;
}

interface Ad {
  type: 'ad';
  content: string;
  width: number;
  height: number;
}

/**
 * The service requires a customer id. Everybody has the same one, so that it can't tell people
 * apart.
 */
const EVERYBODY = 'halu';

export function klipy(key: string): Provider {
  // The key is part of the path here, not of the query, so it has to be encoded.
  const api = `https://api.klipy.com/api/v1/${encodeURIComponent(key)}`;
  return {
    name: 'klipy',

    async find({ kind, query, cursor, limit, ad }) {
      // Pages count from 1, which an empty or unreadable cursor falls back to.
      const page = Number(cursor) || 1;
      const { data } = await ask(`${api}/${kind}/${query ? 'search' : 'trending'}`, {
        q: query,
        page,
        per_page: limit,
        customer_id: EVERYBODY,
        content_filter: 'medium',
        ...(ad && placeFor(ad)),
      });
      const items: (Item | Ad)[] = data.data;
      const isAd = (item: Item | Ad): item is Ad => item.type === 'ad';
      return {
        results: items.flatMap((item) => (isAd(item) ? [] : toResult(item, kind))),
        ads: items.flatMap((item, place) => {
          if (!isAd(item)) return [];
          const { content: html, width, height } = item;
          // Counts the items before the ad that are not ads. In the order GIF, GIF, ad, GIF, ad,
          // the ads get 2 and 3.
          const index = items.slice(0, place).filter((other) => !isAd(other)).length;
          return [{ html, width, height, index }];
        }),
        next: data.has_next ? String(page + 1) : '',
      };
    },

    async categories(kind) {
      const { data } = await ask(`${api}/${kind}/categories`, {});
      const categories: { category: string; query: string; preview_url: string }[] =
        data.categories;
      return categories.map(({ category: name, query, preview_url: preview }) => ({
        name,
        query,
        preview,
      }));
    },

    share: (kind, slug, q) =>
      ask(
        `${api}/${kind}/share/${encodeURIComponent(slug)}`,
        {},
        {
          method: 'POST',
          headers: { 'content-type': 'application/json' },
          body: JSON.stringify({ customer_id: EVERYBODY, q }),
        },
      ),
  };
}

function toResult(item: Item, kind: Kind) {
  // Lists all formats of one size before the next size. If the hd mp4 is too large, the hd gif is
  // tried before the md mp4. Missing files stay undefined, and `withFiles` skips them.
  const files = (sizes: string[], formats: string[]) =>
    sizes.flatMap((size) =>
      formats.map((format) => {
        const file = item.file[size]?.[format];
        return file && { ...file, mimeType: TYPES[format] ?? '' };
      }),
    );
  const formats = kind === 'gifs' ? ['mp4', 'gif'] : ['webp', 'gif'];
  return withFiles(item, files(['sm', 'xs', 'md'], ['webp', 'gif']), files(['hd', 'md'], formats));
}

const TYPES: Record<string, string> = {
  gif: 'image/gif',
  mp4: 'video/mp4',
  webp: 'image/webp',
};

/**
 * Values that the app did not report are undefined, and `ask` leaves them out of the query.
 */
const placeFor = (ad: AdPlace) => ({
  'ad-min-width': 50,
  'ad-max-width': ad.slotMaxW,
  'ad-min-height': 50,
  'ad-max-height': 250,
  'ad-os': ad.os,
  'ad-osv': ad.osVersion,
  'ad-device-w': ad.screenW,
  'ad-device-h': ad.screenH,
  'ad-pxratio': ad.pixelRatio,
  'ad-language': ad.language,
});
