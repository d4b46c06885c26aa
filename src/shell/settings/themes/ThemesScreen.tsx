/*
 * Stacks the preview, the theme cards and the custom choices in one centred column. They share
 * their state through the appearance store, not through this screen, which only measures the grid
 * and gives the cards their width.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { Rise } from '@/ui/motion/Rise';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { ScrollArea } from '@/ui/ScrollArea';
import { useLayout } from '@/ui/useLayout';
import { Customisation } from './Customisation';
import { Preview } from './Preview';
import { CARD_GAP, ThemeCards } from './ThemeCards';

const MAX_WIDTH = 860;
const MARGIN = 16;

/** Each choice immediately changes the whole app, including this screen. */
export function ThemesScreen() {
  const t = useT();
  const window = useLayout();
  // Narrower than the window if the rail or the system's buttons are beside the screen.
  const [width, setWidth] = useState(Math.min(window.width, MAX_WIDTH) - 2 * MARGIN);
  // The measured view has no padding, so its width is exactly what the cards can share.
  return (
    <Page>
      <ScreenHeader title={t('themes.title')} onBack={() => goBackOr('/(tabs)/settings')} />
      <ScrollArea contentContainerStyle={styles.column}>
        <Rise index={0}>
          <Preview />
        </Rise>
        <Rise index={1}>
          <View onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
            <ThemeCards detailed cardStyle={{ width: cardWidth(width) }} />
          </View>
        </Rise>
        <Rise index={2}>
          <Customisation />
        </Rise>
      </ScrollArea>
    </Page>
  );
}

/**
 * At the full 828 there are four columns: three gaps take 36, and each card gets 792 / 4 = 198.
 * Rounding down keeps a row from growing wider than the grid, which would wrap its last card. A
 * width of exactly 640 still gives three columns, and 420 gives two.
 */
function cardWidth(gridWidth: number): number {
  const columns = gridWidth > 640 ? 4 : gridWidth > 420 ? 3 : 2;
  return Math.floor((gridWidth - (columns - 1) * CARD_GAP) / columns);
}

/**
 * The padding lies inside the maximum width, as the first value of `width` assumes.
 */
const styles = StyleSheet.create({
  column: {
    width: '100%',
    maxWidth: MAX_WIDTH,
    alignSelf: 'center',
    gap: 22,
    padding: MARGIN,
    paddingBottom: 40,
  },
});
