/*
 * Translates a search into a GIPHY request and the answer into the common page. Each item's
 * renditions go through `fileOf` into lists of candidates, from which `withFiles` picks a preview
 * and a file to send.
 */
import { ask, type Media, type Provider, withFiles } from './provider.ts';

/** One size of an image, in several formats. All numbers are strings. */
type Rendition = Record<
  'url' | 'size' | 'webp' | 'webp_size' | 'mp4' | 'mp4_size' | 'width' | 'height',
  string
>;

interface Item {
  id: string;
  title?: string;
  images: Partial<Record<'fixed_width' | 'original' | 'downsized', Rendition>>;
}

export const giphy = (api_key: string): Provider => ({
  name: 'giphy',

  async find({ kind, query, cursor, limit }) {
    // The cursor is the number of items to skip; an empty or unreadable one starts at 0.
    const offset = Number(cursor) || 0;
    const { data, pagination } = await ask(
      `https://api.giphy.com/v1/${kind}/${query ? 'search' : 'trending'}`,
      { api_key, q: query, offset, limit, rating: 'pg-13' },
    );
    const items: Item[] = data;
    // With 50 items in total, offset 24 and a count of 24 give the cursor 48. The last two items
    // then reach 50, which ends the list.
    const end = offset + pagination.count;
    return {
      results: items.flatMap(({ images: { fixed_width, original, downsized }, id, title }) => {
        const format = kind === 'gifs' ? 'mp4' : 'webp';
        return withFiles(
          { id, title },
          [fileOf(fixed_width, 'webp'), fileOf(fixed_width, 'gif')],
          [fileOf(original, format), fileOf(fixed_width, format), fileOf(downsized, 'gif')],
        );
      }),
      ads: [],
      next: end < pagination.total_count ? String(end) : '',
    };
  },
});

function fileOf(
  rendition: Rendition | undefined,
  format: 'gif' | 'webp' | 'mp4',
): Media | undefined {
  if (!rendition) return undefined;
  const { url, size, webp, webp_size, mp4, mp4_size } = rendition;
  // A format that the rendition lacks gets an entry without `url`, which `withFiles` skips.
  const files = {
    gif: { url, size: Number(size), mimeType: 'image/gif' },
    webp: { url: webp, size: Number(webp_size), mimeType: 'image/webp' },
    mp4: { url: mp4, size: Number(mp4_size), mimeType: 'video/mp4' },
  };
  return {
    ...files[format],
    width: Number(rendition.width),
    height: Number(rendition.height),
  };
}
