import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { useBotInfo } from './useBotInfo';

/** Ends the line of a name, if that is a bot's. */
export function BotBadge({ userId }: { userId?: string }) {
  return useBotInfo(userId) && <BotTag />;
}

export function BotTag() {
  const t = useT();
  const styles = useStyles();
  return (
    <Text role="img" aria-label={t('bots.botAccount')} style={styles.tag}>
      {'  BOT'}
    </Text>
  );
}

const useStyles = makeStyles((c, _type, f) => ({
  tag: { fontFamily: f.monoMedium, fontSize: 10.5, letterSpacing: 1, color: c.accentText },
}));
