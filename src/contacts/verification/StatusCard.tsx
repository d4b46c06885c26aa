/*
 * Shows the verification state as a card with an icon, a title and an optional explanation. The
 * state picks the colours and icon from a table and also forms the translation key of the title,
 * so a new state needs an entry in both places.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Spinner } from '@/ui/Spinner';
import { Spoken } from '@/ui/Spoken';
import type { SafetyNumber } from './useSafetyNumber';

export function StatusCard({ state, explanation }: Pick<SafetyNumber, 'state' | 'explanation'>) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // `as const` keeps the icon's name a literal type instead of a general string.
  const neutral = { icon: 'shield', ink: c.accentText, tint: c.raised, border: c.line } as const;
  // The table is built while rendering, because its colours depend on the theme. The icon for
  // loading is never drawn, since a spinner takes its place, but its ink still colours the title.
  const { icon, ink, tint, border } = {
    loading: { ...neutral, ink: c.text },
    unavailable: neutral,
    unverified: neutral,
    verified: {
      icon: 'shieldCheck',
      ink: c.success,
      tint: c.successTint,
      border: c.successLine,
    } as const,
    changed: { icon: 'info', ink: c.danger, tint: c.dangerTint, border: c.danger } as const,
  }[state];

  // The key makes React mount a new card for each state, so the fade plays again on every change.
  // The wrapper around it stays mounted.
  return (
    <Spoken>
      <MotionView key={state} style={[styles.card, { borderColor: border }, fadeIn]}>
        <View style={[styles.tile, { backgroundColor: tint }]}>
          {state === 'loading' ? (
            <Spinner color={c.accent} />
          ) : (
            <Icon name={icon} size={22} color={ink} />
          )}
        </View>
        <View style={styles.texts}>
          <Text style={[styles.title, { color: ink }]}>{t(`verify.states.${state}`)}</Text>
          {!!explanation && <Text style={styles.body}>{explanation}</Text>}
        </View>
      </MotionView>
    </Spoken>
  );
}

const useStyles = makeStyles((c, type) => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    padding: 14,
    borderRadius: 20,
    borderWidth: 1,
    backgroundColor: c.panel,
  },
  tile: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 14 },
  texts: { flex: 1, gap: 2 },
  title: type.name,
  body: type.bodyMuted,
}));
