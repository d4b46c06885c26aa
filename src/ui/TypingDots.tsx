/*
 * Shows three dots that bounce in turn, inside a view that fades or rises in once as a whole. The
 * entrance and the bounce are on different views, so that neither style replaces the other. Screen
 * readers get one labelled image instead of three dots.
 */
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { quadInOut } from './motion/curves';
import { riseIn } from './motion/entering';
import { animation, lasting, MotionView, startingAfter } from './motion/Motion';

/**
 * Shows that somebody is typing, as dots in a message bubble. If `compact`, shows only the dots.
 */
export function TypingDots({ compact = false }: { compact?: boolean }) {
  const t = useT();
  const styles = useStyles();
  // The dots start 150 ms apart and share a period of 1200 ms, so the wave keeps its shape. The
  // last dot lands at 300 + 640 = 940 ms, which leaves 260 ms of rest before the first moves
  // again.
  return (
    <MotionView role="img" aria-label={t('thread.typing')} style={[riseIn, lasting(200)]}>
      <View style={[styles.dots, compact ? styles.compact : styles.bubble]}>
        {[0, 150, 300].map((delay) => (
          <MotionView key={delay} style={[styles.dot, bounce, startingAfter(delay)]} />
        ))}
      </View>
    </MotionView>
  );
}

// Each dot moves up for 320 ms, down for 320 ms, and then rests for 560 ms.
const bounce = animation(
  {
    '0%': { opacity: 0.4, transform: 'translateY(0)' },
    '26.67%': { opacity: 1, transform: 'translateY(-4px)' },
    '53.33%': { opacity: 0.4, transform: 'translateY(0)' },
    '100%': { opacity: 0.4, transform: 'translateY(0)' },
  },
  { duration: 1200, curve: quadInOut, forever: true },
);

/**
 * A dot that waits for its delay has the resting opacity of `bounce`, 0.4. The scale in `compact`
 * doesn't change the layout: a dot looks 5.25 wide but still takes up 7.
 */
const useStyles = makeStyles((c) => ({
  dots: { flexDirection: 'row' },
  bubble: {
    alignSelf: 'flex-start',
    gap: 4,
    marginVertical: 4,
    paddingVertical: 14,
    paddingHorizontal: 16,
    borderRadius: 20,
    borderBottomLeftRadius: 6,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.theirs,
  },
  compact: { gap: 3, transform: [{ scale: 0.75 }] },
  dot: { width: 7, height: 7, borderRadius: 3.5, backgroundColor: c.muted, opacity: 0.4 },
}));
