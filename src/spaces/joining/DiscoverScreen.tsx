/*
 * Lays out the search for public spaces, with the categories in a side panel on wide windows and
 * in a scrolling row of chips on narrow ones. The screen owns the search text and the chosen
 * category: the hero and the category buttons change them, and the list of communities receives
 * both. The card for invites is independent of them and takes its code from the route.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { HeroArt } from '@/ui/art/HeroArt';
import { goBackOr } from '@/ui/goBackOr';
import { Page } from '@/ui/Page';
import { ScrollArea } from '@/ui/ScrollArea';
import { useLayout } from '@/ui/useLayout';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { Toasts } from '../kit/Toasts';
import { spacesStyles, useS } from '../kit/tokens';
import { Communities } from './Communities';
import { DISCOVER_CATEGORIES, type DiscoverCategory } from './discoverCategories';
import { InviteCard } from './InviteCard';

/** Colour of hints on the search box, which is white in every theme. */
const HINT_INK = '#6C717C';

/** Finds public spaces, and the space of an invite. */
export function DiscoverScreen() {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  // Undefined if the screen was opened without an invite. The code is also the key of the invite
  // card, so a different code in the route mounts a fresh card instead of keeping the state of the
  // previous one.
  const { code } = useLocalSearchParams<{ code?: string }>();
  const [search, setSearch] = useState('');
  // Holds an object from `DISCOVER_CATEGORIES` itself. The buttons compare by identity, so a copy
  // with the same key would leave none of them marked as chosen.
  const [category, setCategory] = useState<DiscoverCategory>(DISCOVER_CATEGORIES[0]);

  // Placed in the side panel on wide windows and in the bar on narrow ones, so there is one
  // heading for the screen in either layout.
  const title = (
    <Text role="heading" style={styles.title}>
      {t('spaces.discover.title')}
    </Text>
  );
  // The same elements serve both layouts. Each button reads the width itself to become a row or a
  // chip.
  const categories = DISCOVER_CATEGORIES.map((one) => (
    <CategoryButton key={one.key} category={one} chosen={one === category} onPress={setCategory} />
  ));

  return (
    <>
      <Page>
        <View style={styles.columns}>
          {isWide && (
            <View style={styles.side}>
              <View style={styles.sideHead}>{title}</View>
              <View role="radiogroup" style={styles.rows}>
                {categories}
              </View>
            </View>
          )}
          <View style={styles.main}>
            <View style={styles.bar}>
              <View style={styles.main}>{!isWide && title}</View>
              <IconBtn
                name="close"
                label={t('common.close')}
                onPress={() => goBackOr('/(tabs)/spaces')}
              />
            </View>
            <ScrollArea contentContainerStyle={styles.body}>
              <Hero search={search} onChangeSearch={setSearch} />
              {!isWide && (
                <ScrollArea horizontal role="radiogroup" contentContainerStyle={styles.chips}>
                  {categories}
                </ScrollArea>
              )}
              <InviteCard key={code} givenCode={code} />
              <Communities search={search} category={category} />
            </ScrollArea>
          </View>
        </View>
      </Page>
      <Toasts />
    </>
  );
}

interface HeroProps {
  search: string;
  onChangeSearch: (search: string) => void;
}

/**
 * Keeps no text of its own: the input is controlled by the screen, so that each change reaches the
 * list of communities as well.
 */
function Hero({ search, onChangeSearch }: HeroProps) {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  // Aligning the container's items just positions the text boxes. The lines of a wrapped text need
  // their own alignment to match.
  const textAlign = isWide ? 'left' : 'center';

  return (
    <View style={styles.hero}>
      <HeroArt />
      <View style={[styles.heroContent, isWide ? styles.wideHero : styles.veiled]}>
        <Text style={[styles.heroTitle, { textAlign }]}>{t('spaces.discover.heroTitle')}</Text>
        <Text style={[styles.heroText, { textAlign }]}>{t('spaces.discover.heroText')}</Text>
        <View style={styles.search}>
          <TextInput
            aria-label={t('spaces.discover.search')}
            placeholder={t('spaces.discover.search')}
            placeholderTextColor={HINT_INK}
            returnKeyType="search"
            value={search}
            onChangeText={onChangeSearch}
            style={styles.input}
          />
          <Ico name="search" size={18} color={HINT_INK} style={styles.glass} />
        </View>
      </View>
    </View>
  );
}

interface CategoryButtonProps {
  category: DiscoverCategory;
  chosen: boolean;
  onPress: (category: DiscoverCategory) => void;
}

/** A row in the side panel, or a chip on narrow screens without the panel. */
function CategoryButton({ category, chosen, onPress }: CategoryButtonProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const { isWide } = useLayout();
  // Needs a translation for each category key. The heading above the communities uses the same
  // ones, except for `all`, where it has a different text.
  const label = t(`spaces.discover.cat_${category.key}`);

  // A chosen button passes an empty hover style, so that hovering doesn't change its accent
  // background, on which the icon and label have their contrast colour. The styles are ordered
  // too: `chosen` comes last, because `chip` also sets a background and would otherwise cover the
  // accent.
  return (
    <Hoverable
      role="radio"
      aria-checked={chosen}
      aria-label={label}
      onPress={() => onPress(category)}
      hoverStyle={chosen ? {} : undefined}
      style={[styles.category, !isWide && styles.chip, chosen && styles.chosen]}
    >
      <Ico name={category.icon} size={isWide ? 18 : 14} color={chosen ? S.onAccent : S.text3} />
      <Text style={[styles.label, chosen && { color: S.onAccent }]}>{label}</Text>
    </Hoverable>
  );
}

/**
 * `main` is used twice: for the column beside the panel, and in the bar, where it fills the free
 * width and pushes the close button to the right even when it holds no title. The magnifying glass
 * lies over the input and ends at 12 + 18 = 30, so the left padding of 40 leaves a gap of 10
 * before the text. It ignores pointers, so that pressing it reaches the input. The radius of a
 * chip is half its minimum height of 34, which makes its ends round.
 */
const useStyles = spacesStyles((S) => ({
  columns: { flex: 1, flexDirection: 'row' },
  side: { width: 240, paddingHorizontal: 10, backgroundColor: S.bg1 },
  sideHead: { padding: 10, paddingTop: 16, paddingBottom: 14 },
  rows: { gap: 2 },
  title: { color: S.text, fontSize: 20, fontWeight: '700' },
  main: { flex: 1, minWidth: 0 },
  bar: {
    height: 48,
    paddingLeft: 16,
    paddingRight: 12,
    flexDirection: 'row',
    alignItems: 'center',
  },
  body: { width: '100%', maxWidth: 1180, alignSelf: 'center', padding: 16, paddingTop: 0, gap: 16 },
  hero: { borderRadius: 14, backgroundColor: S.accent, overflow: 'hidden' },
  heroContent: {
    minHeight: 230,
    padding: 20,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
  },
  // On narrow screens the text covers white parts of the picture, so darken them.
  veiled: { backgroundColor: 'rgba(20,12,60,0.5)' },
  wideHero: { minHeight: 280, padding: 40, alignItems: 'flex-start' },
  heroTitle: { maxWidth: 520, color: '#FFFFFF', fontSize: 28, fontWeight: '700' },
  heroText: { maxWidth: 520, color: '#FFFFFF', fontSize: 15 },
  search: { width: '100%', maxWidth: 480, marginTop: 10, justifyContent: 'center' },
  input: {
    minHeight: 44,
    paddingLeft: 40,
    paddingRight: 12,
    borderRadius: 8,
    backgroundColor: '#FFFFFF',
    color: '#18191C',
    fontSize: 15,
  },
  glass: { position: 'absolute', left: 12, pointerEvents: 'none' },
  chips: { gap: 8 },
  category: {
    minHeight: 40,
    paddingHorizontal: 12,
    borderRadius: 6,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  chip: { minHeight: 34, borderRadius: 17, backgroundColor: S.bg1, gap: 6 },
  chosen: { backgroundColor: S.accent },
  label: { color: S.text2, fontSize: 14, fontWeight: '500' },
}));
