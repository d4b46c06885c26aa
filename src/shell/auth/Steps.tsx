import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { PitchRow } from './PitchRow';

/** The steps from a new account to the first message. */
export function Steps() {
  const t = useT();
  const styles = useStyles();
  return (
    <View style={styles.steps}>
      <Step index={0} active title={t('auth.step1Title')} body={t('auth.step1Body')} />
      <Step index={1} title={t('auth.step2Title')} body={t('auth.step2Body')} />
      <Step index={2} title={t('auth.step3Title')} body={t('auth.step3Body')} />
    </View>
  );
}

interface StepProps {
  title: string;
  body: string;
  active?: boolean;
  index: number;
}

function Step({ title, body, active, index }: StepProps) {
  const styles = useStyles();
  const mark = (
    <View style={[styles.disc, active && styles.activeDisc]}>
      <Text style={[styles.number, active && styles.activeNumber]}>{`0${index + 1}`}</Text>
    </View>
  );
  return (
    <PitchRow index={index} mark={mark}>
      <Text style={styles.title}>{title}</Text>
      <Text style={styles.body}>{body}</Text>
    </PitchRow>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  steps: { gap: 26 },
  disc: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.raised,
  },
  activeDisc: { borderColor: c.accent, backgroundColor: c.accent },
  number: { fontFamily: f.monoMedium, fontSize: 13, color: c.text },
  activeNumber: { color: c.onAccent },
  title: type.name,
  body: type.bodyMuted,
}));
