/*
 * Shows a grid of communities that can be joined by pressing their card. The search text goes to
 * the backend through `useListing`, and the result is then narrowed by category without another
 * request. An error replaces the grid, an empty result offers to create a space, and a missing
 * result shows blank cards. Joining runs through the spaces store, and a joined space is entered
 * right away.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { BannerArt } from '@/ui/art/BannerArt';
import { useFound } from '@/ui/useLoaded';
import { failureText } from '../backend/refusals';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { Hoverable } from '../kit/Hoverable';
import { SpaceIcon } from '../kit/SpaceIcon';
import { spacesStyles } from '../kit/tokens';
import type { DiscoverableSpace } from '../model/invite';
import { useSpacesStore } from '../state/spacesStore';
import { Counts } from './Counts';
import { belongsTo, type DiscoverCategory } from './discoverCategories';
import { useEnterSpace } from './useEnterSpace';
import { useReadyBackend } from './useReadyBackend';

interface CommunitiesProps {
  search: string;
  category: DiscoverCategory;
}

/** Spaces that anyone can join. The backend filters them by text, the device by category. */
export function Communities({ search, category }: CommunitiesProps) {
  const t = useT();
  const styles = useStyles();
  const run = useSpacesStore((state) => state.run);
  const enterSpace = useEnterSpace();
  const { listing, error } = useListing(search);
  // Stays undefined until there is a listing, which is different from an empty array: undefined
  // gives three blank cards, an empty array gives the empty state.
  const shown = listing?.filter((space) => belongsTo(space, category));
  const [isJoining, setJoining] = useState(false);
  // Separates "nothing matches" from "there is nothing yet". A search for "chess" in the category
  // `all` counts as narrowed, and so does another category without a search.
  const isNarrowed = search !== '' || category.key !== 'all';

  async function join({ id, name }: DiscoverableSpace) {
    // Disables the whole grid, not just the pressed card, so that a second community can't be
    // joined while the first is in progress.
    setJoining(true);
    const joined = t('spaces.discover.joined', { name });
    // A falsy result means that the join didn't succeed. The person then stays on this screen, and
    // the cards are enabled again below.
    if (await run((backend) => backend.joinDiscoverable(id), joined)) await enterSpace(id);
    setJoining(false);
  }

  return (
    <>
      <Text role="heading" style={styles.heading}>
        {category.key === 'all'
          ? t('spaces.discover.featured')
          : t(`spaces.discover.cat_${category.key}`)}
      </Text>
      {error ? (
        <EmptyState art="discover" title={failureText(error)} />
      ) : shown?.length === 0 ? (
        <EmptyState
          art={isNarrowed ? 'search' : 'discover'}
          title={t(isNarrowed ? 'spaces.discover.noMatch' : 'spaces.discover.emptyTitle')}
          text={t('spaces.discover.emptyText')}
          action={
            <Button
              icon="add"
              title={t('spaces.discover.create')}
              onPress={() => router.replace('/space/create')}
            />
          }
        />
      ) : (
        <View aria-busy={!shown} style={styles.grid}>
          {shown?.map((space) => (
            <CommunityCard key={space.id} space={space} disabled={isJoining} onJoin={join} />
          )) ?? [1, 2, 3].map((place) => <View key={place} style={styles.card} />)}
        </View>
      )}
    </>
  );
}

const RETRY_MS = 10_000;

/** Loads the spaces that match the text. Keeps the last result until the next has been loaded. */
function useListing(search: string): { listing?: DiscoverableSpace[]; error?: unknown } {
  const backend = useReadyBackend();
  // Resolves to an empty list while there is no backend, instead of failing.
  const list = async () => backend?.listDiscoverable(search) ?? [];
  // The first argument is the search text once a backend is there, and the missing backend before
  // that. It therefore changes when the backend arrives, even if the text stays the same.
  const { found } = useFound(backend && search, list, 0, RETRY_MS);
  return { listing: found?.value, error: found?.error };
}

interface CommunityCardProps {
  space: DiscoverableSpace;
  disabled: boolean;
  onJoin: (space: DiscoverableSpace) => void;
}

/**
 * The whole card is the button. It hands back the complete space, because `join` needs the name
 * for its message as well as the id. The picture's seed is built from id and name, so it stays the
 * same between renders. An empty description gets the placeholder too, because of `||`.
 */
function CommunityCard({ space, disabled, onJoin }: CommunityCardProps) {
  const { id, name, iconUrl, accent, description } = space;
  const t = useT();
  const styles = useStyles();

  return (
    <Hoverable
      aria-label={name}
      disabled={disabled}
      onPress={() => onJoin(space)}
      hoverStyle={styles.hovered}
      style={styles.card}
    >
      <View style={[styles.banner, { backgroundColor: accent }]}>
        <BannerArt color={accent} seed={id + name} />
      </View>
      <View style={styles.texts}>
        <View style={styles.icon}>
          <SpaceIcon name={name} url={iconUrl} accent={accent} size={44} active />
        </View>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <Text numberOfLines={2} style={styles.description}>
          {description || t('spaces.discover.noDesc')}
        </Text>
        <Counts {...space} />
      </View>
    </Hoverable>
  );
}

/**
 * The 44 wide icon with a padding of 4 on both sides is 52 high, so the margin of -26 lifts half
 * of it onto the banner. The padding has the card's colour and looks like a ring, and the left
 * margin of -4 cancels it out to align the icon with the texts. Blank cards share the `card`
 * style, so they keep the same minimum height of 230.
 */
const useStyles = spacesStyles((S) => ({
  heading: { marginTop: 8, color: S.text, fontSize: 19, fontWeight: '700' },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 16 },
  card: {
    flexGrow: 1,
    flexBasis: 250,
    maxWidth: 360,
    minHeight: 230,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.card,
    overflow: 'hidden',
  },
  hovered: { borderColor: S.accent },
  banner: { height: 96 },
  texts: { flex: 1, padding: 14, paddingTop: 0, gap: 6 },
  icon: {
    marginTop: -26,
    marginLeft: -4,
    padding: 4,
    borderRadius: 18,
    alignSelf: 'flex-start',
    backgroundColor: S.card,
  },
  name: { color: S.text, fontSize: 16, fontWeight: '700' },
  description: { flexGrow: 1, color: S.text2, fontSize: 13.5, lineHeight: 19 },
}));
