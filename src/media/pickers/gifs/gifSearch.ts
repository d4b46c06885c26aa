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
  /** Where the next page begins. */
  next: string | null;
  isLoading: boolean;
  /** Why the last page could not be loaded. */
  failure: string | null;

  /** Finds out what the server offers. */
  start(): Promise<void>;
  /** For results as wide as the panel, in the person's language. Only then they are loaded. */
  setPlace(width: number, language: string): void;
  setQuery(query: string): void;
  loadMore(): void;
  /** What is still on its way is dropped. */
  stop(): void;
}

/** Each letter would be a search of its own. */
const TYPING_PAUSE_MS = 350;
/** Left and right of the results. */
export const GIF_MARGINS = 20;

/** What one open panel searches and finds. */
export const createGifSearch = (kind: GifKind, isDemo: boolean, withAds = canShowAds) =>
  createStore<GifSearch>()((set, get) => {
    let place = { width: 0, language: '' };
    let latest = 0;
    let pause: ReturnType<typeof setTimeout> | undefined;

    function search() {
      clearTimeout(pause);
      const { status, query } = get();
      if (status !== 'ready' || place.width === 0) return;
      // What belongs to the last search is not wanted any more.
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

/** The provider may give a result again on the next page. */
function joined(shown: GifSearch, page: GifPage) {
  const ids = new Set(shown.items.map(({ id }) => id));
  const moved = page.ads.map((ad) => ({ ...ad, index: ad.index + shown.items.length }));
  return {
    ...withProvider(shown, page),
    items: [...shown.items, ...page.items.filter(({ id }) => !ids.has(id))],
    ads: [...shown.ads, ...moved],
  };
}
