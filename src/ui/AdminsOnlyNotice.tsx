/*
 * Picks an icon and a reason from the two flags and shows them in a strip; with neither flag set,
 * it says that only admins can write.
 */
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from './icons/Icon';

interface AdminsOnlyNoticeProps {
  /**
   * Replaces the reason but not the icon, which still follows the flags. An empty string counts as
   * a text too.
   */
  text?: string;
  isDeleted?: boolean;
  /** The person is no longer in the group. */
  hasLeft?: boolean;
}

/** Shown instead of the composer to people who may only read. */
export function AdminsOnlyNotice({ text, isDeleted, hasLeft }: AdminsOnlyNoticeProps) {
  const t = useT();
  const tx = useTx();
  const { c } = useTheme();
  const styles = useStyles();
  // `hasLeft` wins if both flags are set. `as const` keeps each pair a tuple, so that `icon` has
  // the type of an icon name and not of any string.
  const [icon, reason] = hasLeft
    ? (['logout', tx('You are not a member of this group.')] as const)
    : isDeleted
      ? (['trash', tx('This group has been deleted.')] as const)
      : (['megaphone', t('thread.adminsOnly')] as const);
  return (
    <View style={styles.strip}>
      <Icon name={icon} size={18} color={c.muted} />
      <Text style={styles.text}>{text ?? reason}</Text>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  strip: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    paddingVertical: 12,
    paddingHorizontal: 16,
    borderTopWidth: 1,
    borderTopColor: c.line,
    backgroundColor: c.panel,
  },
  text: { ...type.bodyMuted, flexShrink: 1 },
}));
