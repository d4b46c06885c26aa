/*
 * Runs a GIF or sticker search and shows its results in a scroll view with a status line below.
 * The hook makes one search store per mounted tab, starts it, stops it on unmount and returns its
 * live state. A tab hands that state to the status line and can give the scroll view a callback
 * that asks for more results near the end.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useAuthStore } from '@/core/auth/authStore';
import { useLanguageStore, useT } from '@/i18n/translate';
import { type GifKind, PROVIDER_NAMES } from '@/media/pickers/gifs/gifPage';
import { createGifSearch, type GifSearch } from '@/media/pickers/gifs/gifSearch';
import { cellKeys, gridKeys } from '@/media/pickers/gridKeys';
import { ScrollArea } from '@/ui/ScrollArea';
import { Spinner } from '@/ui/Spinner';
import { Ico, type IcoName } from '../../kit/Ico';
import { spacesStyles, useS } from '../../kit/tokens';

/**
 * Measured in layout units. With content 2000 high in a view 600 high, the callback fires once the
 * offset passes 900, since 900 + 600 equals 2000 - 500 and the test is strict.
 */
const NEAR_END = 500;

/**
 * Searches the provider through our server while the tab is open. Clears the old results at each
 * letter, because our own stickers beside them also change at once.
 */
export function useProviderSearch(kind: GifKind, width: number): GifSearch {
  const isDemo = useAuthStore((state) => state.isDemo);
  const language = useLanguageStore((state) => state.language);
  // The initializer runs once, so the same store survives every render. A changed kind or isDemo
  // takes effect only after a new mount.
  const [store] = useState(() => createGifSearch(kind, isDemo, false));

  // Must stay above the effect that calls start: effects run in the order they are declared, so
  // width and language are set by then.
  useEffect(() => store.getState().setPlace(width, language), [store, width, language]);
  useEffect(() => {
    const { start, stop } = store.getState();
    void start();
    return stop;
  }, [store]);

  const search = useStore(store);
  return {
    ...search,
    // Has to come after the spread, or the store's own setQuery would replace it.
    setQuery(query) {
      store.setState({ items: [] });
      search.setQuery(query);
    },
  };
}

/**
 * Falls back to one provider's name while the search has not reported any.
 */
export const providerName = ({ provider }: GifSearch) => PROVIDER_NAMES[provider ?? 'klipy'];

/** A scroll view that calls `onNearEnd` near its end. */
export function Results({ onNearEnd, children }: { onNearEnd?: () => void; children: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.fill} {...gridKeys()}>
      <ScrollArea
        {...cellKeys}
        scrollEventThrottle={120}
        onScroll={({ nativeEvent: { contentOffset, contentSize, layoutMeasurement } }) => {
          // True again on each scroll event inside the end zone, so onNearEnd must cope with
          // repeated calls.
          if (contentOffset.y + layoutMeasurement.height > contentSize.height - NEAR_END)
            onNearEnd?.();
        }}
        contentContainerStyle={styles.content}
      >
        {children}
      </ScrollArea>
    </View>
  );
}

/** Shown below the results: why there are none, or which provider they come from. */
export function Status({ search, emptyText }: { search: GifSearch; emptyText?: string }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const { status, failure, isLoading, items } = search;

  // The order of these checks matters: a setup problem or a failure hides the spinner, and the
  // spinner hides the empty text, so "nothing found" can't appear while a search is still running.
  if (status === 'not-configured')
    return <Notice icon="cloud-offline-outline" text={t('spaces.media.notSetUp')} />;
  if (status === 'unavailable' || failure)
    return <Notice icon="cloud-offline-outline" text={failure ?? t('gifs.unavailable')} />;
  if (status === 'checking' || isLoading)
    return <Spinner color={S.accentLight} style={styles.notice} />;
  // Without emptyText nothing is drawn, which lets a tab stay silent when it has other content to
  // show.
  if (items.length === 0) return emptyText ? <Notice icon="search" text={emptyText} /> : null;
  return (
    <Text style={styles.source}>{t('gifs.attribution', { provider: providerName(search) })}</Text>
  );
}

export function Notice({ icon, text }: { icon: IcoName; text: string }) {
  const S = useS();
  const styles = useStyles();
  return (
    <View style={styles.notice}>
      <Ico name={icon} size={28} color={S.text3} />
      <Text style={styles.text}>{text}</Text>
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  fill: { flex: 1 },
  content: { paddingBottom: 12, gap: 14 },
  notice: { padding: 20, alignItems: 'center', gap: 8 },
  text: { color: S.text2, fontSize: 13.5, textAlign: 'center' },
  source: { color: S.text3, fontSize: 11, textAlign: 'center' },
}));
