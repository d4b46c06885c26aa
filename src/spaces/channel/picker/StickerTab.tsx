/*
 * Shows the sticker tab: the user's own stickers first, then the provider's results, all in one
 * scroll view. The text in the search field drives both parts. The provider search runs in its
 * hook, while favourites, recent stickers and the built-in packs are filtered here on each render.
 * Tapping a tile passes its media to onSend.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { textMatcher } from '@/core/foldText';
import { useT } from '@/i18n/translate';
import { STICKER_PACKS } from '@/media/pickers/stickers/stickerPacks';
import { SectionLabel } from '../../kit/SectionLabel';
import { mediaToken, type SpaceMedia } from '../../model/spaceMedia';
import { useMediaShelf } from '../media/mediaShelf';
import { providerName, Results, Status, useProviderSearch } from './Results';
import { SearchRow } from './SearchRow';
import { ResultTile, ShelfTile } from './Tiles';

const GAP = 6;

export function StickerTab({
  width,
  onSend,
}: {
  width: number;
  onSend: (media: SpaceMedia) => void;
}) {
  const t = useT();
  const search = useProviderSearch('stickers', width);
  const favorites = useMediaShelf((shelf) => shelf.favorites);
  const recentMedia = useMediaShelf((shelf) => shelf.recentMedia);

  // A width of 420 gives 5 columns with 4 gaps: (420 - 24) / 5 = 79.2, so 79. A width of 360 gives
  // 4 columns: (360 - 18) / 4 = 85.5, so 85. Rounding up would make the row too wide and wrap its
  // last tile.
  const columns = width >= 420 ? 5 : 4;
  const side = Math.floor((width - GAP * (columns - 1)) / columns);
  const size = { width: side, height: side };
  // Spaces alone count as no query here, while the field keeps the text exactly as typed.
  const query = search.query.trim();
  const provider = providerName(search);
  // Favourites and recent stickers show only without a query, at most two rows of each. GIFs are
  // removed before the cut, so they don't use up places.
  const shelved = (list: SpaceMedia[]) =>
    query ? [] : list.filter(({ kind }) => kind !== 'gif').slice(0, 2 * columns);
  // Empty sections are dropped here, so a length of 0 means that none of our own stickers match.
  // The empty text below relies on that.
  const sections = [
    { title: t('spaces.media.favorites'), stickers: shelved(favorites) },
    { title: t('spaces.media.recent'), stickers: shelved(recentMedia) },
    ...packsMatching(query),
  ].filter(({ stickers }) => stickers.length > 0);

  return (
    <>
      <SearchRow
        label={t('spaces.media.searchStickers')}
        query={search.query}
        onChange={search.setQuery}
      />
      <Results onNearEnd={search.loadMore}>
        {sections.map(({ title, stickers }) => (
          <Section key={title} title={title}>
            {stickers.map((media) => (
              <ShelfTile key={mediaToken(media)} media={media} size={size} onSend={onSend} />
            ))}
          </Section>
        ))}
        {search.items.length > 0 && (
          <Section
            title={query ? `${provider} · “${query}”` : t('spaces.media.trendingOn', { provider })}
          >
            {search.items.map((item) => (
              <ResultTile key={item.id} item={item} kind="sticker" size={size} onSend={onSend} />
            ))}
          </Section>
        )}
        <Status
          search={search}
          emptyText={sections.length === 0 ? t('spaces.media.noStickers', { query }) : undefined}
        />
      </Results>
    </>
  );
}

/**
 * A match on the pack title keeps the whole pack. Otherwise a sticker needs a matching id, or an
 * emoji exactly equal to the query. Packs without a match stay in the list with no stickers, and
 * the caller filters them out.
 */
function packsMatching(query: string): { title: string; stickers: SpaceMedia[] }[] {
  const matches = textMatcher(query);
  return STICKER_PACKS.map(({ title, stickers }) => ({
    title: `${title} · Halu`,
    stickers: stickers
      .filter(({ id, emoji }) => matches(title) || matches(id) || emoji === query)
      .map(({ pack, id }) => ({ kind: 'halu-sticker', pack, id })),
  }));
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <View style={styles.section}>
    <SectionLabel>{title}</SectionLabel>
    <View style={styles.grid}>{children}</View>
  </View>
);

const styles = StyleSheet.create({
  section: { gap: GAP },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: GAP },
});
