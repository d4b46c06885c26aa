import { Text } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Pressy } from '@/ui/Pressy';

export function TextLink({ label, onPress }: { label: string; onPress: () => void }) {
  const styles = useStyles();
  return (
    <Pressy role="link" onPress={onPress} style={styles.link}>
      <Text style={styles.label}>{label}</Text>
    </Pressy>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  link: { minHeight: 44, justifyContent: 'center', borderRadius: 8 },
  label: { ...type.bodyMuted, fontFamily: f.semibold, color: c.accentText },
}));
