/*
 * Draws the account as a tappable card and holds the sheet in which the profile is edited. The
 * account comes from the auth store, so the card shows a new name once the store has it. Whether
 * the sheet is open is local state, and the editor and the sheet close it through the same
 * callback.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Hatch } from '@/ui/brand/Hatch';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';
import { Sheet } from '@/ui/Sheet';
import { useLayout } from '@/ui/useLayout';
import { ProfileEditor } from './ProfileEditor';

/** Shows the signed-in account. A tap opens the editor. */
export function ProfileCard() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const user = useAuthStore((state) => state.user);
  const isDemo = useAuthStore((state) => state.isDemo);
  // The sheet stays in the tree and is shown or hidden by this flag.
  const [isEditing, setEditing] = useState(false);
  // `||` also replaces an empty string, so an account with the name '' shows the prompt to set
  // one. The result serves as the visible name, the spoken label, the avatar's name and the
  // editor's fallback.
  const name = user?.displayName || t('settings.setName');
  const close = () => setEditing(false);

  return (
    <View>
      <Pressy
        aria-label={`${t('settings.editProfile')}, ${name}`}
        onPress={() => setEditing(true)}
        scaleTo={0.98}
        style={styles.card}
      >
        <Hatch gap={12} />
        <Avatar name={name} size={isWide ? 48 : 58} ring />
        <View style={styles.names}>
          <Text numberOfLines={1} style={[styles.name, { fontSize: isWide ? 15.5 : 17 }]}>
            {name}
          </Text>
          <Text numberOfLines={1} style={styles.handle}>
            @{user?.username || 'username'}
          </Text>
          {isDemo && <Text style={styles.demo}>{t('settings.demoAccount')}</Text>}
        </View>
        <View style={styles.badge}>
          <Icon name="edit" size={16} color={c.accentText} />
        </View>
      </Pressy>
      <Sheet visible={isEditing} title={t('settings.profile.title')} onClose={close} scroll>
        <ProfileEditor shownName={name} onDone={close} />
      </Sheet>
    </View>
  );
}

/**
 * `overflow: 'hidden'` cuts the hatching off at the rounded corners. `minWidth: 0` lets the text
 * column shrink, so a long name is shortened and doesn't push the badge out. The badge is a circle
 * because its radius, 17, is half of 34.
 */
const useStyles = makeStyles((c, type, f) => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 14,
    borderRadius: 22,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
    overflow: 'hidden',
  },
  names: { flex: 1, minWidth: 0, gap: 2 },
  name: type.name,
  handle: { ...type.caption, fontFamily: f.script === 'latin' ? f.mono : f.body },
  demo: { ...type.small, color: c.accentText },
  badge: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 17,
    backgroundColor: c.raised,
  },
}));
