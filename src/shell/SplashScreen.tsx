import { Easing, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Grain } from '@/ui/brand/Grain';
import { HaluMark } from '@/ui/brand/HaluMark';
import { Wordmark } from '@/ui/brand/Wordmark';
import { Icon } from '@/ui/icons/Icon';
import { cubicOut } from '@/ui/motion/curves';
import { zoomIn } from '@/ui/motion/entering';
import { animation, lasting, MotionView, startingAfter } from '@/ui/motion/Motion';
import { Ripple } from '@/ui/motion/Ripple';
import { useLayout } from '@/ui/useLayout';

/** Shows the brand while the account of the last session is restored. */
export function SplashScreen() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { bottom } = useSafeAreaInsets();
  const markSize = isWide ? 112 : 88;

  return (
    <View style={styles.screen}>
      <Grain opacity={0.08} />
      <Ripple size={markSize} duration={4000} color={c.accentLine}>
        <MotionView style={zoomIn}>
          <HaluMark size={markSize} animate />
        </MotionView>
      </Ripple>
      <MotionView style={[styles.name, sinkIn, startingAfter(850), lasting(700)]}>
        <Wordmark size={isWide ? 72 : 54} />
        <Text style={styles.tagline}>{t(isWide ? 'brand.tagline' : 'brand.taglineShort')}</Text>
      </MotionView>
      <LoadingBar width={isWide ? 180 : 120} />
      <MotionView
        style={[styles.footer, { bottom: bottom + 32 }, sinkIn, startingAfter(1500), lasting(600)]}
      >
        <Icon name="lock" size={14} color={c.faint} />
        <Text style={styles.footerText}>{t('common.endToEnd')}</Text>
      </MotionView>
    </View>
  );
}

function LoadingBar({ width }: { width: number }) {
  const t = useT();
  const styles = useStyles();
  return (
    <MotionView
      role="progressbar"
      aria-label={t('brand.loading')}
      style={[styles.track, { width }, sinkIn, startingAfter(1200), lasting(500)]}
    >
      <MotionView style={[styles.bar, sweep, startingAfter(1300)]} />
    </MotionView>
  );
}

const sinkIn = animation(
  {
    from: { opacity: 0, transform: 'translateY(-16px)' },
    to: { opacity: 1, transform: 'translateY(0)' },
  },
  { duration: 700, curve: cubicOut },
);

/**
 * Moves the bar from the left of the track to its right. The distances are relative to the bar's
 * width.
 */
const sweep = animation(
  { from: { transform: 'translateX(-112.5%)' }, to: { transform: 'translateX(250%)' } },
  { duration: 1500, curve: Easing.bezier(0.6, 0, 0.3, 1), forever: true },
);

const useStyles = makeStyles((c, type) => ({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 28,
    padding: 24,
    backgroundColor: c.bg,
  },
  name: { alignItems: 'center', gap: 6 },
  tagline: { ...type.body, fontSize: 16, textAlign: 'center' },
  track: { height: 3, borderRadius: 2, overflow: 'hidden', backgroundColor: c.line2 },
  bar: { width: '40%', height: 3, borderRadius: 2, backgroundColor: c.accent },
  footer: { position: 'absolute', flexDirection: 'row', alignItems: 'center', gap: 8 },
  footerText: { ...type.caption, fontSize: 13 },
}));
