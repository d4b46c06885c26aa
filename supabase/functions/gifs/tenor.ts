/*
 * Talks to Tenor and turns its answers into the common form. `FILES` decides which formats are
 * requested and in which order `withFiles` considers them, so both stay in step.
 */
import { ask, type Media, type Provider, withFiles } from './provider.ts';

interface Item {
  id: string;
  content_description?: string;
  media_formats: Record<string, { url: string; dims: [number, number]; size: number } | undefined>;
}

const API = 'https://tenor.googleapis.com/v2';

/** The formats to use for GIFs and stickers, the best one first. */
const FILES = {
  gifs: { preview: ['tinygif', 'gif'], send: ['mp4', 'tinymp4', 'gif'] },
  stickers: {
    preview: ['tinywebp_transparent', 'tinygif_transparent'],
    send: ['webp_transparent', 'gif_transparent'],
  },
};

export const tenor = (key: string): Provider => ({
  name: 'tenor',

  async find({ kind, query, cursor, limit }) {
    const { preview, send } = FILES[kind];
    // A missing `next` becomes an empty string, which marks the last page.
    const { results, next = '' }: { results: Item[]; next?: string } = await ask(
      `${API}/${query ? 'search' : 'featured'}`,
      {
        key,
        client_key: 'halu',
        q: query,
        pos: cursor,
        limit,
        contentfilter: 'medium',
        media_filter: [...preview, ...send].join(),
        searchfilter: kind === 'stickers' ? 'sticker' : undefined,
      },
    );
    // The id doubles as the slug, because the app hands the slug back when it shares and `share`
    // sends it as the id.
    return {
      results: results.flatMap((item) =>
        withFiles(
          { id: item.id, title: item.content_description, slug: item.id },
          files(item, preview),
          files(item, send),
        ),
      ),
      ads: [],
      next,
    };
  },

  share: (_kind, id, q) => ask(`${API}/registershare`, { key, client_key: 'halu', id, q }),
});

/**
 * Keeps the order of `formats`, with undefined for a format that the item lacks.
 */
const files = ({ media_formats }: Item, formats: string[]): (Media | undefined)[] =>
  formats.map((format) => {
    const file = media_formats[format];
    if (!file) return undefined;
    const [width, height] = file.dims;
    return { url: file.url, size: file.size, width, height, mimeType: typeOf(format) };
  });

/**
 * Works on names such as `tinywebp_transparent`; a name with neither mp4 nor webp counts as a GIF.
 */
function typeOf(format: string): string {
  if (format.includes('mp4')) return 'video/mp4';
  return format.includes('webp') ? 'image/webp' : 'image/gif';
}
