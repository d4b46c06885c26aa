/*
 * Sets a note apart from the rows around it with margins and a border. The tone goes on to the
 * note and also picks the border colour here, where the warning style comes last and so wins.
 */
import { makeStyles } from '@/theme/ThemeProvider';
import { Note } from '../flow/Note';
import type { IconName } from '../icons/Icon';

interface BannerProps {
  icon: IconName;
  text: string;
  tone?: 'info' | 'warning';
}

/** A note between rows. */
export function Banner({ icon, text, tone = 'info' }: BannerProps) {
  const styles = useStyles();
  return (
    <Note icon={icon} tone={tone} style={[styles.banner, tone === 'warning' && styles.warning]}>
      {text}
    </Note>
  );
}

const useStyles = makeStyles((c) => ({
  banner: { marginHorizontal: 16, marginVertical: 8, borderWidth: 1, borderColor: c.accentTint2 },
  warning: { borderColor: c.dangerTint },
}));
