/*
 * Shows the signed-in person on the left and the contact on the right, joined by a line that is
 * broken by a small tile. Verification changes only colours and the icon, so nothing moves when
 * the state changes. The row is hidden from screen readers, so the state must also be given as
 * text elsewhere.
 */
import { View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Icon } from '@/ui/icons/Icon';

/** Shows the avatars of both people, with a line and a lock between them. */
export function Pair({
  name,
  size,
  isVerified,
}: {
  name: string;
  size: number;
  isVerified: boolean;
}) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Selects just the name, so other changes in the store do not render this again. A missing or
  // empty name is replaced by a general word below.
  const ownName = useAuthStore((state) => state.user?.displayName);
  // One element can be placed twice, because React elements are mere descriptions.
  const line = <View style={[styles.line, isVerified && styles.verifiedLine]} />;
  return (
    <View aria-hidden style={styles.row}>
      <Avatar name={ownName || t('common.you')} size={size} />
      {line}
      <View style={[styles.tile, isVerified && styles.verifiedTile]}>
        <Icon
          name={isVerified ? 'shieldCheck' : 'lock'}
          size={18}
          color={isVerified ? c.success : c.accentText}
        />
      </View>
      {line}
      <Avatar name={name} size={size} />
    </View>
  );
}

const useStyles = makeStyles((c) => ({
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  line: { width: 36, height: 2, borderRadius: 1, backgroundColor: c.line3 },
  verifiedLine: { backgroundColor: c.successLine },
  tile: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: c.accentTint,
  },
  verifiedTile: { backgroundColor: c.successTint },
}));
