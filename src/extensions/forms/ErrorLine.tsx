/*
 * Fades in an error text and marks it as an alert, or renders nothing without one.
 */
import { Text } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Spoken } from '@/ui/Spoken';

/** The error message of a whole form. */
export function ErrorLine({ text }: { text: string | null | false }) {
  const styles = useStyles();
  // An empty string counts as no error too, so callers can pass `condition && text`.
  if (!text) return null;
  return (
    <Spoken role="alert">
      <MotionView style={fadeIn}>
        <Text style={styles.text}>{text}</Text>
      </MotionView>
    </Spoken>
  );
}

const useStyles = makeStyles((c, type) => ({ text: { ...type.label, color: c.danger } }));
