/*
 * Draws the framed notice with a lock at the start of a conversation. If there is another person,
 * the whole box is a button that opens the screen for verifying the safety number, with that
 * person's id and name as parameters.
 */
import { router } from 'expo-router';
import { Text } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';

/**
 * The two props work separately: isDemo chooses the text, while otherUser decides whether the box
 * can be pressed.
 */
interface EndNoticeProps {
  isDemo: boolean;
  /** Of a direct chat: its safety number can be verified. */
  otherUser?: Pick<UserSummary, 'id' | 'displayName'>;
}

/** Stands above the first message of a conversation. */
export function EndNotice({ isDemo, otherUser }: EndNoticeProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();

  function verify() {
    // The box is disabled in this case anyway. The check also tells TypeScript that otherUser
    // exists below.
    if (!otherUser) return;
    const { id: userId, displayName } = otherUser;
    router.push({ pathname: '/verify-safety-number', params: { userId, displayName } });
  }

  return (
    <Pressy
      onPress={verify}
      disabled={!otherUser}
      aria-label={t('thread.verify')}
      scaleTo={0.98}
      hoverStyle={styles.hovered}
      style={styles.box}
    >
      <Icon name="lock" size={16} color={c.notice} />
      <Text style={styles.text}>
        {isDemo ? t('thread.demoNotice') : t('thread.notice')}
        {!isDemo && otherUser && <Text style={styles.verify}> {t('thread.noticeVerify')}</Text>}
      </Text>
    </Pressy>
  );
}

/**
 * Hovering changes only the colour of the border, so the box keeps its size. The text may shrink,
 * which makes long notices wrap beside the icon instead of running out of the box.
 */
const useStyles = makeStyles((c, type, f) => ({
  box: {
    maxWidth: 440,
    flexDirection: 'row',
    alignSelf: 'center',
    gap: 10,
    marginVertical: 14,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: c.accentTint2,
    backgroundColor: c.panel,
  },
  hovered: { borderColor: c.accentLine },
  text: { ...type.caption, flexShrink: 1, color: c.notice },
  verify: { fontFamily: f.semibold, color: c.accentText },
}));
