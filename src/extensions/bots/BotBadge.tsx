import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { useBotInfo } from './useBotInfo';

/**
 * Marks a bot's name, and renders nothing for people. Place it beside the name's text. Inside that
 * text, a long name would cut it off.
 */
export function BotBadge({ userId }: { userId?: string }) {
  return useBotInfo(userId) && <BotTag />;
}

export function BotTag() {
  const t = useT();
  const styles = useStyles();
  return (
    <Text role="img" aria-label={t('bots.botAccount')} style={styles.tag}>
      BOT
    </Text>
  );
}

const useStyles = makeStyles((c, _type, f) => ({
  tag: {
    marginLeft: 8,
    fontFamily: f.monoMedium,
    fontSize: 10.5,
    letterSpacing: 1,
    color: c.accentText,
  },
}));
