/*
 * Shows a labelled advertisement in its own frame, scaled down slightly if the space is too
 * narrow.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { AdFrame, canShowAds } from '@/platform/media/AdFrame';
import { makeStyles } from '@/theme/ThemeProvider';
import type { GifAd } from './gifPage';

/** A smaller advertisement would be unreadable. */
const MIN_SCALE = 0.9;
const BASE_URL = 'https://api.klipy.com/';

/** Shows an advertisement, or nothing if it doesn't fit. */
export function GifAdSlot({ ad, maxWidth }: { ad: GifAd; maxWidth: number }) {
  const t = useT();
  const styles = useStyles();
  // An advertisement is never enlarged. One that is 360 wide gets a scale of about 0.94 in a space
  // of 340 and is shown; in 320 it would get 0.89, so nothing appears.
  const scale = Math.min(1, maxWidth / ad.width);
  if (!canShowAds || scale < MIN_SCALE) return null;
  const { html, width, height } = ad;
  return (
    <View role="group" aria-label={t('gifs.adLabel')} style={styles.slot}>
      <Text style={styles.label}>{t('gifs.sponsored')}</Text>
      <AdFrame html={html} width={width} height={height} scale={scale} baseUrl={BASE_URL} />
    </View>
  );
}

const useStyles = makeStyles((_c, type) => ({
  slot: { alignItems: 'center', gap: 4, paddingBottom: 10 },
  label: type.small,
}));
