/*
 * Draws two chat bubbles in the top right corner of the brand pane and lets them sway as one pair.
 * The pair is positioned absolutely, ignores touches and is hidden from screen readers, so it
 * affects neither the layout nor the use of the pane.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { animation, MotionView } from '@/ui/motion/Motion';

/** Two decorative messages that float above the brand. */
export function Floaters() {
  const t = useT();
  const styles = useStyles();
  return (
    <MotionView aria-hidden style={[styles.pair, float]}>
      <View style={[styles.bubble, styles.theirs]}>
        <Text style={styles.theirText}>{t('auth.floatA')}</Text>
      </View>
      <View style={[styles.bubble, styles.own]}>
        <Text style={styles.ownText}>{t('auth.floatB')}</Text>
      </View>
    </MotionView>
  );
}

const float = animation(
  {
    from: { transform: 'translateY(0px) rotate(-4deg)' },
    to: { transform: 'translateY(-10px) rotate(-2deg)' },
  },
  {
    duration: 3000,
    // Half a cosine wave, which maps 0 to 0, 0.5 to 0.5 and 1 to 1 and is slowest at both ends.
    // The alternating animation therefore turns round without a jerk.
    curve: (time) => (1 - Math.cos(Math.PI * time)) / 2,
    forever: true,
    alternate: true,
  },
);

/**
 * A larger top, gap, padding or font size moves the pair's lower edge, which AuthShell takes to be
 * at 170.
 */
const useStyles = makeStyles((c, _type, f) => ({
  pair: {
    position: 'absolute',
    top: 40,
    right: 40,
    width: 220,
    gap: 10,
    pointerEvents: 'none',
    // The first frame of the animation, for people who have turned animations off.
    transform: [{ rotate: '-4deg' }],
  },
  bubble: { paddingVertical: 10, paddingHorizontal: 14, borderRadius: 18 },
  theirs: { alignSelf: 'flex-start', borderBottomLeftRadius: 6, backgroundColor: '#0C0E0D' },
  own: { alignSelf: 'flex-end', borderBottomRightRadius: 6, backgroundColor: c.accent },
  theirText: { fontFamily: f.body, fontSize: 14, color: '#EDE7D9' },
  ownText: { fontFamily: f.medium, fontSize: 14, color: c.onAccent },
}));
