/*
 * Draws a bordered box with a lock icon and a notice text, built once as `content` and then
 * wrapped in one of two ways. Without another user the box is a plain view; with one it is a
 * button that opens that user's safety number. The demo flag changes only the wording and the
 * spoken label.
 */
import { Text, View } from 'react-native';
import { openSafetyNumber } from '@/contacts/openPerson';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';

/** Shown above the first message. In a direct chat, it opens the safety number. */
export function EndNotice({ isDemo, otherUser }: { isDemo: boolean; otherUser?: UserSummary }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const content = (
    <>
      <Icon name="lock" size={16} color={c.notice} />
      <Text style={styles.text}>
        {t(isDemo ? 'thread.demoNotice' : 'thread.notice')}
        {otherUser && !isDemo && <Text style={styles.verify}> {t('thread.noticeVerify')}</Text>}
      </Text>
    </>
  );

  // This early return also narrows the type, so that the press handler below can read
  // `otherUser.id` without a check of its own.
  if (!otherUser) return <View style={styles.box}>{content}</View>;
  return (
    <Pressy
      aria-label={isDemo ? undefined : t('thread.verify')}
      onPress={() => openSafetyNumber(otherUser.id)}
      scaleTo={0.98}
      style={styles.box}
    >
      {content}
    </Pressy>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  box: {
    maxWidth: 440,
    flexDirection: 'row',
    alignSelf: 'center',
    gap: 10,
    marginVertical: 14,
    marginHorizontal: 12,
    paddingVertical: 10,
    paddingHorizontal: 14,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: c.accentTint2,
    backgroundColor: c.panel,
  },
  text: { ...type.caption, flexShrink: 1, color: c.notice },
  verify: { fontFamily: f.semibold, color: c.accentText },
}));
