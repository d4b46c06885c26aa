/*
 * Shows a password's score as four bars with a caption in the same colour. The score selects the
 * colour, the number of filled bars and the key of the caption, so it has to be a whole number
 * from 0 to 4.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { spring } from '@/ui/motion/curves';
import { riseIn } from '@/ui/motion/entering';
import { lasting, MotionView, transition } from '@/ui/motion/Motion';
import { passwordStrength } from './authRules';

/** Rates the password while it is typed. */
export function PasswordStrength({ password }: { password: string }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const score = passwordStrength(password);
  // Indexed by the score, so it needs five entries. A score of 2 takes the accent colour, fills
  // the bars 1 and 2 and leaves 3 and 4 at a width of 0%.
  const color = [c.danger, c.danger, c.accentText, c.success, c.success][score];

  return (
    <MotionView aria-live="polite" style={[styles.meter, riseIn, lasting(250)]}>
      <View style={styles.segments}>
        {[1, 2, 3, 4].map((step) => (
          <View key={step} style={styles.segment}>
            <MotionView
              style={[
                styles.fill,
                { backgroundColor: color, width: score >= step ? '100%' : '0%' },
                grow,
              ]}
            />
          </View>
        ))}
      </View>
      <Text style={[styles.label, { color }]}>
        {t(`auth.strength${score}` as 'auth.strength0')}
      </Text>
    </MotionView>
  );
}

/**
 * The fills stay mounted and only their width changes, which lets a bar grow or shrink smoothly
 * when the score passes its step.
 */
const grow = transition(['width'], spring({ damping: 18, stiffness: 200 }));

const useStyles = makeStyles((c, type) => ({
  meter: { gap: 6, marginTop: 10 },
  segments: { flexDirection: 'row', gap: 6 },
  segment: { flex: 1, height: 5, borderRadius: 3, overflow: 'hidden', backgroundColor: c.field },
  fill: { height: 5, borderRadius: 3 },
  label: type.caption,
}));
