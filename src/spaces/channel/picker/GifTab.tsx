/*
 * Lets the person find a GIF by search, category, trending list, favorites or recently used ones,
 * and sends the one that is pressed. `view` decides which part is drawn, while the query and its
 * results live in `useProviderSearch`. Typing, a category and the back button all go through
 * `find`, which keeps the query and the view in step. Favorites and recent GIFs come from the
 * media shelf and don't use the search results.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { cellKeys } from '@/media/pickers/gridKeys';
import { Picture } from '@/platform/media/Picture';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Hoverable } from '../../kit/Hoverable';
import { spacesStyles } from '../../kit/tokens';
import { mediaToken, type SpaceMedia } from '../../model/spaceMedia';
import { MediaFill, type ProviderMedia } from '../media/MediaFill';
import { useMediaShelf } from '../media/mediaShelf';
import { useIsStill } from '../media/useIsStill';
import { Masonry } from './Masonry';
import { Notice, Results, Status, useProviderSearch } from './Results';
import { SearchRow } from './SearchRow';
import { ResultTile, ShelfTile } from './Tiles';

/**
 * Views other than 'home' and 'search' also name the translation of their title.
 */
type GifView = 'home' | 'search' | 'trending' | 'favorites' | 'recent';

export function GifTab({ width, onSend }: { width: number; onSend: (media: SpaceMedia) => void }) {
  const t = useT();
  const styles = useStyles();
  const isStill = useIsStill();
  const search = useProviderSearch('gifs', width);
  const [view, setView] = useState<GifView>('home');
  // The shelf can hold other kinds of media, which are left out. The keys match the view names, so
  // `shelves[view]` finds the right list.
  const shelves = {
    favorites: useMediaShelf((shelf) => shelf.favorites).filter(isGif),
    recent: useMediaShelf((shelf) => shelf.recentMedia).filter(isGif),
  };

  function find(query: string) {
    // Leaving 'favorites' with an empty query calls `find('')`: the query is the same and isn't
    // set again, but the view still has to change.
    if (query !== search.query) search.setQuery(query);
    // Clearing the field, or leaving just spaces in it, returns to the menu.
    setView(query.trim() ? 'search' : 'home');
  }

  // Two tiles and the gap of 8 must fit in a row. Rounding up would break this: a width of 455
  // gives 223 and 454 in total, while 224 would need 456 and wrap.
  const tileWidth = Math.floor((width - 8) / 2);
  const preview = (uri?: string) => uri && <Picture source={uri} fit="cover" still={isStill} />;
  const [favorite, recent] = [shelves.favorites[0], shelves.recent[0]];
  // A plain function and not a component, because a component defined here would be a new type on
  // each render and its picture would be mounted again.
  const tile = (view: 'favorites' | 'trending' | 'recent', icon: IconName, ground: ReactNode) => (
    <MenuTile
      label={t(`spaces.media.${view}`)}
      icon={icon}
      width={tileWidth}
      onPress={() => setView(view)}
    >
      {ground}
    </MenuTile>
  );

  // The favorites tile is shown even with no favorites, on the plain accent colour, but the recent
  // tile needs a recent GIF. Trending borrows the first category's picture and shows the items of
  // the search while the query is blank. `Results` has the query as its key, so a new search
  // starts at the top.
  return (
    <>
      <SearchRow
        label={t('spaces.media.searchGifs')}
        prompt={view === 'home' || view === 'search' ? undefined : t(`spaces.media.${view}`)}
        query={search.query}
        onChange={find}
        onBack={view === 'home' ? undefined : () => find('')}
      />
      {view === 'home' && (
        <Results>
          <View style={styles.menu}>
            {tile('favorites', 'starFilled', favorite && <MediaFill media={favorite} />)}
            {tile('trending', 'arrowOut', preview(search.categories[0]?.previewUri))}
            {recent && tile('recent', 'clock', <MediaFill media={recent} />)}
            {search.categories.map(({ name, query, previewUri }) => (
              <MenuTile key={query} label={name} width={tileWidth} onPress={() => find(query)}>
                {preview(previewUri)}
              </MenuTile>
            ))}
          </View>
          <Status search={search} />
        </Results>
      )}
      {(view === 'search' || view === 'trending') && (
        <Results key={search.query} onNearEnd={search.loadMore}>
          <Masonry
            items={search.items}
            width={width}
            render={(item, size) => (
              <ResultTile key={item.id} item={item} kind="gif" size={size} onSend={onSend} />
            )}
          />
          <Status
            search={search}
            emptyText={
              view === 'search'
                ? t('spaces.media.noGifs', { query: search.query.trim() })
                : t('gifs.noTrending')
            }
          />
        </Results>
      )}
      {(view === 'favorites' || view === 'recent') && (
        <Results>
          <Masonry
            items={shelves[view]}
            width={width}
            render={(media, size) => (
              <ShelfTile key={mediaToken(media)} media={media} size={size} onSend={onSend} />
            )}
          />
          {shelves[view].length === 0 && (
            <Notice
              icon={view === 'recent' ? 'time-outline' : 'star-outline'}
              text={t(`spaces.media.${view}Empty`)}
            />
          )}
        </Results>
      )}
    </>
  );
}

/**
 * Narrows the type as well, so that filtered lists can be given to `MediaFill`.
 */
const isGif = (media: SpaceMedia): media is ProviderMedia => media.kind === 'gif';

interface MenuTileProps {
  label: string;
  icon?: IconName;
  width: number;
  onPress: () => void;
  /** The background of the tile. */
  children: ReactNode;
}

/**
 * The shade is drawn after `children` and covers them, which keeps the white label readable on a
 * bright picture. Without children, the tile's own colour shows through.
 */
function MenuTile({ label, icon, width, onPress, children }: MenuTileProps) {
  const styles = useStyles();
  return (
    <Hoverable
      {...cellKeys}
      onPress={onPress}
      hoverStyle={styles.hovered}
      style={[styles.tile, { width }]}
    >
      {children}
      <View style={styles.shade}>
        {icon && <Icon name={icon} size={17} color="#FFFFFF" />}
        <Text numberOfLines={2} style={styles.label}>
          {label}
        </Text>
      </View>
    </Hoverable>
  );
}

const useStyles = spacesStyles((S) => ({
  menu: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  tile: {
    height: 110,
    borderRadius: 10,
    overflow: 'hidden',
    backgroundColor: S.accent,
    outlineOffset: 1,
  },
  hovered: { opacity: 0.92 },
  shade: {
    ...StyleSheet.absoluteFill,
    paddingHorizontal: 8,
    backgroundColor: 'rgba(0,0,0,0.45)',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
  },
  label: { flexShrink: 1, color: '#FFFFFF', fontSize: 15.5, fontWeight: '800' },
}));
