import { createStore } from 'zustand';
import { friendlyError } from '@/core/backend';
import { canShowAds } from '@/platform/media/AdFrame';
import { adContext } from './adContext';
import type { GifAd, GifItem, GifKind, GifPage, GifProvider } from './gifPage';
import { type GifCategory, GifNotConfiguredError, gifService } from './gifService';

export interface GifSearch {
  status: 'checking' | 'ready' | 'not-configured' | 'unavailable';
  provider: GifProvider | null;
  categories: GifCategory[];
  query: string;
  items: GifItem[];
  ads: GifAd[];
  /** Cursor of the next page, or null after the last one. */
  next: string | null;
  isLoading: boolean;
  /** Why the last page could not be loaded. */
  failure: string | null;

  /** Asks the server whether it offers a search. */
  start(): Promise<void>;
  /** Sets the width of the panel and the person's language. Results are loaded only after this. */
  setPlace(width: number, language: string): void;
  setQuery(query: string): void;
  loadMore(): void;
  /** Ends the search. Responses that arrive later are dropped. */
  stop(): void;
}

/** Wait for a pause in typing, otherwise each letter would start a search. */
const TYPING_PAUSE_MS = 350;
/** Total margin to the left and right of the results. */
export const GIF_MARGINS = 20;

/** The search and the results of one open panel. */
export const createGifSearch = (kind: GifKind, isDemo: boolean, withAds = canShowAds) =>
  createStore<GifSearch>()((set, get) => {
    let place = { width: 0, language: '' };
    let latest = 0;
    let pause: ReturnType<typeof setTimeout> | undefined;

    function search() {
      clearTimeout(pause);
      const { status, query } = get();
      if (status !== 'ready' || place.width === 0) return;
      // Drop responses to the last search.
      latest++;
      set({ isLoading: true, next: null });
      pause = setTimeout(() => load(null), query === '' ? 0 : TYPING_PAUSE_MS);
    }

    async function load(cursor: string | null) {
      const request = ++latest;
      set({ isLoading: true, failure: null });
      const ad = withAds ? adContext(place.width - GIF_MARGINS, place.language) : undefined;
      const change = await gifService.fetchPage(get().query, cursor, ad, kind).then(
        (page) => (shown: GifSearch) => (cursor ? joined(shown, page) : withProvider(shown, page)),
        (error) => () =>
          error instanceof GifNotConfiguredError
            ? ({ status: 'not-configured' } as const)
            : { failure: friendlyError(error) },
      );
      if (request === latest) set((shown) => ({ ...change(shown), isLoading: false }));
    }

    return {
      status: isDemo ? 'unavailable' : 'checking',
      provider: null,
      categories: [],
      query: '',
      items: [],
      ads: [],
      next: null,
      isLoading: false,
      failure: null,

      async start() {
        if (isDemo) return;
        try {
          const { configured, provider } = await gifService.status();
          const isOffered = configured && (kind === 'gifs' || provider === 'klipy');
          set({ provider, status: isOffered ? 'ready' : 'not-configured' });
          search();
          if (provider === 'klipy') set({ categories: await gifService.categories(kind) });
        } catch {
          set({ status: 'unavailable' });
        }
      },

      setPlace(width, language) {
        const isNew = place.width === 0 || language !== place.language;
        place = { width, language };
        if (isNew) search();
      },

      setQuery(query) {
        set({ query });
        search();
      },

      loadMore() {
        const { next, isLoading } = get();
        if (next && !isLoading) void load(next);
      },

      stop() {
        clearTimeout(pause);
        latest++;
      },
    };
  });

const withProvider = (shown: GifSearch, { provider, ...page }: GifPage) => ({
  ...page,
  provider: provider ?? shown.provider,
});

/** Adds a page to the results. The provider may return a result again on the next page. */
function joined(shown: GifSearch, page: GifPage) {
  const ids = new Set(shown.items.map(({ id }) => id));
  const moved = page.ads.map((ad) => ({ ...ad, index: ad.index + shown.items.length }));
  return {
    ...withProvider(shown, page),
    items: [...shown.items, ...page.items.filter(({ id }) => !ids.has(id))],
    ads: [...shown.ads, ...moved],
  };
}
