/*
 * Lets people browse, search and send GIFs or stickers. The state of the search lives in a store
 * that this component creates, starts and stops; typed text and tapped categories both go to its
 * setQuery, and the end of the list calls loadMore. The store's status chooses between a spinner,
 * an explanation and the full picker. Results and advertisements are turned into rows by
 * buildRows, and a tap on a cell goes through send to the caller. The component itself keeps just
 * the measured width and the id of the GIF being sent.
 */
import { LegendList } from '@legendapp/list/react-native';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { friendlyError } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { notify } from '@/ui/dialogs';
import { EmptyState } from '@/ui/EmptyState';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { SearchField } from '@/ui/SearchField';
import { Spinner } from '@/ui/Spinner';
import { Spoken } from '@/ui/Spoken';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { cellKeys, gridKeys } from '../gridKeys';
import { CategoryChips } from './CategoryChips';
import { GifAdSlot } from './GifAdSlot';
import { GifCell } from './GifCell';
import { type GifItem, type GifKind, PROVIDER_NAMES } from './gifPage';
import { buildRows, type GifRow } from './gifRows';
import { createGifSearch, GIF_MARGINS } from './gifSearch';

interface GifPickerProps {
  isDemo: boolean;
  /** Called with the GIF and the search that found it. */
  onSend: (item: GifItem, query: string) => Promise<void>;
  kind?: GifKind;
  columns?: number;
  /** Called if the server has no search for this kind. */
  onMissing?: () => void;
}

/** Shows popular GIFs or the results of a search. A tap sends a GIF. */
export function GifPicker(props: GifPickerProps) {
  const { isDemo, onSend, kind = 'gifs', columns = 2, onMissing } = props;
  const t = useT();
  const { c, language } = useTheme();
  const styles = useStyles();
  // The initialiser runs once, so each open picker has its own search. A later change of kind or
  // isDemo has no effect on it; to switch, the picker has to be mounted anew, for example with
  // another key.
  const [store] = useState(() => createGifSearch(kind, isDemo));
  const search = useStore(store);
  const [width, setWidth] = useState(0);
  const [sendingId, setSendingId] = useState<string | null>(null);
  const isEntering = useIsEntering();

  // Returning stop ends the search when the picker closes.
  useEffect(() => {
    const { start, stop } = store.getState();
    void start();
    return stop;
  }, [store]);

  // The width is 0 until the first layout, and the search must not get that as its place. A
  // rotation or a change of language passes on the new values.
  useEffect(() => {
    if (width > 0) store.getState().setPlace(width, language);
  }, [store, width, language]);

  const isMissing = search.status === 'not-configured';
  // The effect also runs again when onMissing changes, so a caller that passes a new function with
  // each render may be called more than once.
  useEffect(() => {
    if (isMissing) onMissing?.();
  }, [isMissing, onMissing]);

  // While one GIF is being sent, taps on others are ignored. A failure is caught and shown here,
  // so the line after it still runs and the cells can be tapped again.
  async function send(item: GifItem) {
    if (sendingId) return;
    setSendingId(item.id);
    await onSend(item, search.query).catch((error) =>
      notify(t('gifs.notSent'), friendlyError(error)),
    );
    setSendingId(null);
  }

  const { status, query, items } = search;
  // Texts need a name even before the provider is known, hence the default.
  const provider = PROVIDER_NAMES[search.provider ?? 'klipy'];
  // This function is new in each render and is also the list's extraData. That makes visible rows
  // draw again when sendingId changes, although their data stays the same. While the picker opens,
  // rows appear one after another: with two columns, row 3 waits 6 * 30 = 180 ms, and from row 5
  // on the delay stays at 300 ms. Rows that are loaded later appear without delay.
  const renderItem = ({ item: row, index }: { item: GifRow; index: number }) =>
    row.kind === 'ad' ? (
      <GifAdSlot ad={row.ad} maxWidth={width - GIF_MARGINS} />
    ) : (
      <View style={styles.row}>
        {row.gifs.map((item) => (
          <GifCell
            key={item.id}
            item={item}
            kind={kind}
            delay={isEntering ? Math.min(index * columns, 10) * 30 : 0}
            isSending={item.id === sendingId}
            onPress={() => send(item)}
          />
        ))}
        {/* Fill up a short row, so that it is as high as the others. */}
        {Array.from({ length: columns - row.gifs.length }, (_, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
          <View key={place} style={styles.gap} />
        ))}
      </View>
    );

  // The measured width sets the space for advertisements and the estimated row height. It is
  // rounded, so that fractions of a pixel don't cause further updates.
  return (
    <View
      style={styles.picker}
      onLayout={({ nativeEvent }) => setWidth(Math.round(nativeEvent.layout.width))}
    >
      {status === 'checking' && <Spinner color={c.accent} style={styles.checking} />}
      {(status === 'not-configured' || status === 'unavailable') && (
        <NoGifs status={status} kind={kind} isDemo={isDemo} />
      )}
      {status === 'ready' && (
        <>
          <SearchField
            value={query}
            onChangeText={search.setQuery}
            placeholder={t(kind === 'gifs' ? 'gifs.search' : 'gifs.searchStickers', { provider })}
          />
          <CategoryChips categories={search.categories} query={query} onSelect={search.setQuery} />
          {search.failure && (
            <Spoken role="alert">
              <Text style={styles.failure}>{search.failure}</Text>
            </Spoken>
          )}
          <View style={styles.grid} {...gridKeys()}>
            <LegendList
              recycleItems={false}
              data={buildRows(items, search.ads, columns)}
              keyExtractor={({ key }) => key}
              renderItem={renderItem}
              extraData={renderItem}
              estimatedItemSize={width / columns}
              onEndReached={search.loadMore}
              onEndReachedThreshold={0.5}
              {...TAPS_PAST_KEYBOARD}
              showsVerticalScrollIndicator={false}
              {...cellKeys}
              ListEmptyComponent={
                search.isLoading || search.failure ? null : (
                  <View>
                    <Text style={styles.nothing}>
                      {t(query === '' ? 'gifs.noTrending' : 'gifs.none')}
                    </Text>
                  </View>
                )
              }
              ListFooterComponent={
                search.isLoading ? <Spinner color={c.accent} style={styles.loading} /> : null
              }
              style={styles.list}
            />
          </View>
          <Text style={styles.attribution}>{t('gifs.attribution', { provider })}</Text>
        </>
      )}
    </View>
  );
}

interface NoGifsProps {
  status: 'not-configured' | 'unavailable';
  kind: GifKind;
  isDemo: boolean;
}

/**
 * Stickers have one title for both states. The body tells a missing search apart from an
 * unavailable one, and for the latter the demo has its own reason.
 */
function NoGifs({ status, kind, isDemo }: NoGifsProps) {
  const t = useT();
  const isMissing = status === 'not-configured';
  const title = isMissing ? 'gifs.notConfigured' : 'gifs.unavailable';
  const reason = isDemo ? 'gifs.demo' : 'gifs.offline';
  return (
    <EmptyState
      icon="image"
      title={t(kind === 'stickers' ? 'gifs.stickersUnavailable' : title)}
      body={t(isMissing ? 'gifs.notConfiguredBody' : reason)}
    />
  );
}

const useStyles = makeStyles((c, type) => ({
  picker: { flex: 1, gap: 8 },
  checking: { flex: 1 },
  failure: { ...type.caption, color: c.danger, paddingHorizontal: 4 },
  grid: { flex: 1 },
  list: { flex: 1, outlineStyle: 'solid', outlineWidth: 0 },
  row: { flexDirection: 'row', gap: 6, paddingBottom: 6 },
  gap: { flex: 1 },
  nothing: { ...type.bodyMuted, padding: 24, textAlign: 'center' },
  loading: { paddingVertical: 16 },
  attribution: { ...type.small, paddingBottom: 8, textAlign: 'center' },
}));
