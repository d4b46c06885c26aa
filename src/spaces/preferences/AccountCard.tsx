/*
 * Draws the profile summary at the top of the account section: a banner, an avatar, the names and
 * two small figures. It reads two stores, the signed-in account for the names and the spaces store
 * for the avatar and the number of spaces, and falls back to fixed texts while neither has a
 * value. It changes nothing itself, and the edit button just calls the handler passed in by the
 * parent.
 */
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { Avatar } from '../kit/Avatar';
import { Button } from '../kit/Button';
import { spacesStyles } from '../kit/tokens';
import { useSpacesStore } from '../state/spacesStore';

export function AccountCard({ onEdit }: { onEdit: () => void }) {
  const t = useT();
  const styles = useStyles();
  const account = useAuthStore((state) => state.user);
  const me = useSpacesStore((state) => state.me);
  const count = useSpacesStore((state) => state.spaceOrder.length);
  // Uses || rather than ??, so an empty display name also falls through to the next source. The
  // account comes before the spaces profile, and the translated word is the last resort.
  const name = account?.displayName || me?.displayName || t('spaces.pref.you');
  // The figure is also the React key below. The count is made of digits, so it can't collide with
  // 'E2EE', but a further entry needs a figure that differs from both.
  const figures = [
    { figure: String(count), caption: t('spaces.pref.spaceCount', { count }) },
    { figure: 'E2EE', caption: t('spaces.pref.privateSpaces') },
  ];

  return (
    <View style={styles.card}>
      <View style={styles.banner} />
      <View style={styles.body}>
        <View style={styles.avatar}>
          <Avatar id={me?.id ?? 'me'} name={name} url={me?.avatarUrl} size={72} status="online" />
        </View>
        <View style={styles.row}>
          <View style={styles.names}>
            <Text style={styles.name}>{name}</Text>
            <Text style={styles.caption}>@{account?.username || me?.username || 'you'}</Text>
          </View>
          <Button small kind="secondary" title={t('spaces.pref.editProfile')} onPress={onEdit} />
        </View>
        <View style={styles.figures}>
          {figures.map(({ figure, caption }) => (
            <View key={figure} style={styles.figure}>
              <Text style={styles.name}>{figure}</Text>
              <Text style={styles.caption}>{caption}</Text>
            </View>
          ))}
        </View>
      </View>
    </View>
  );
}

/**
 * The avatar's 72 plus a padding of 4 on both sides makes 80, so a radius of 40 gives a circle and
 * a top margin of -40 lifts half of it over the banner. Change these numbers together.
 */
const useStyles = spacesStyles((S) => ({
  card: {
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    overflow: 'hidden',
  },
  banner: { height: 84, backgroundColor: S.mine },
  body: { padding: 14, paddingTop: 0, gap: 12 },
  avatar: {
    marginTop: -40,
    padding: 4,
    borderRadius: 40,
    alignSelf: 'flex-start',
    backgroundColor: S.bg1,
  },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 10 },
  names: { flexGrow: 1, flexShrink: 1 },
  name: { color: S.text, fontSize: 19, fontWeight: '700' },
  caption: { color: S.text2, fontSize: 13 },
  figures: { flexDirection: 'row', gap: 10 },
  figure: { flex: 1, padding: 12, borderRadius: 8, backgroundColor: S.bg2 },
}));
