/*
 * Shows the code of a new device next to three numbered steps, or above them on a narrow screen.
 * The countdown inside the card only displays the time that is left. It doesn't fetch another code
 * when it reaches zero, so the parent must pass a new `qr` and `expiresAt`.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Note } from '@/ui/flow/Note';
import { Rise } from '@/ui/motion/Rise';
import { useLayout } from '@/ui/useLayout';
import { CodeCard } from '../CodeCard';

const LAST_SECONDS = 10;

/** The code of a new device, with instructions. */
export function LinkCode({ qr, expiresAt }: { qr: string; expiresAt: number }) {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  // The steps rise one after another, with delays of 120, 190 and 260. The headline appears only
  // in the wide layout.
  return (
    <View style={[styles.both, isWide && styles.sideBySide]}>
      <CodeCard qr={qr} size={isWide ? 280 : 240}>
        <Countdown expiresAt={expiresAt} />
      </CodeCard>
      <View style={[styles.steps, isWide && styles.rest]}>
        {isWide && (
          <Text role="heading" style={styles.headline}>
            {t('qrLogin.headline')}
          </Text>
        )}
        {([1, 2, 3] as const).map((number) => (
          <Rise key={number} delay={50 + 70 * number} style={styles.step}>
            <Text style={styles.number}>{number}</Text>
            <Text style={styles.text}>{t(`qrLogin.step${number}`)}</Text>
          </Rise>
        ))}
        <Note icon="key">{t('qrLogin.keysNote')}</Note>
      </View>
    </View>
  );
}

/**
 * Keeps the current time as its state and derives the count from it. A new `expiresAt` therefore
 * takes effect at the next render, without a restart of the timer.
 */
function Countdown({ expiresAt }: { expiresAt: number }) {
  const t = useT();
  const styles = useStyles();
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Without this, the timer would go on after the code has left the screen.
    return () => clearInterval(timer);
  }, []);
  // Rounded to the nearest second: 10,400 ms left give 10, which already has the ending colour,
  // while 10,600 ms give 11. After the expiry the difference is negative, and the count stays at
  // 0.
  const count = Math.max(0, Math.round((expiresAt - now) / 1000));
  return (
    <Text style={[styles.countdown, count <= LAST_SECONDS && styles.ending]}>
      {t('qrLogin.refreshes', { count })}
    </Text>
  );
}

/**
 * The number has a `lineHeight` equal to its `width`, which makes its background a square with the
 * digit in the middle. Change both together.
 */
const useStyles = makeStyles((c, type, f) => ({
  both: { gap: 24 },
  sideBySide: { flexDirection: 'row', alignItems: 'center', gap: 56 },
  steps: { gap: 16 },
  rest: { flex: 1 },
  headline: type.title,
  step: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  number: {
    width: 30,
    borderRadius: 10,
    fontFamily: f.monoMedium,
    fontSize: 14,
    lineHeight: 30,
    textAlign: 'center',
    color: c.accentText,
    backgroundColor: c.accentTint,
  },
  text: { ...type.body, flex: 1 },
  countdown: { ...type.caption, fontVariant: ['tabular-nums'] },
  ending: { color: c.accentText },
}));
