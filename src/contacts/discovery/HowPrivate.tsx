/*
 * Draws a card that explains in four lines how the search treats private data, followed by a note
 * in small print. It has no state.
 */
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Card } from '@/ui/flow/Card';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView, startingAfter } from '@/ui/motion/Motion';

/**
 * Pairs of icon and text key, in reading order. The text key is also the React key, so it must be
 * unique. The constant type keeps the literal names that Icon and the translation need.
 */
const LINES = [
  ['smartphone', 'discovery.p1'],
  ['key', 'discovery.p2'],
  ['checks', 'discovery.p3'],
  ['eyeOff', 'discovery.p4'],
] as const;

export function HowPrivate() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // The lines fade in one after another, with delays of 80, 140, 200 and 260.
  return (
    <Card>
      <Text role="heading" style={styles.title}>
        {t('discovery.howPrivate')}
      </Text>
      {LINES.map(([icon, text], index) => (
        <MotionView key={text} style={[styles.line, fadeIn, startingAfter(80 + 60 * index)]}>
          <Icon name={icon} size={19} color={c.accentText} />
          <Text style={styles.text}>{t(text)}</Text>
        </MotionView>
      ))}
      <Text style={styles.smallPrint}>{t('discovery.bruteForce')}</Text>
    </Card>
  );
}

const useStyles = makeStyles((c, type) => ({
  title: type.name,
  line: { flexDirection: 'row', gap: 12 },
  text: { ...type.bodyMuted, flex: 1, color: c.text },
  smallPrint: type.caption,
}));
