/*
 * Shows the top of a profile: a banner drawn from the person's id, the avatar overlapping it, the
 * names, the status pills and the action buttons. It keeps no state of its own. On wide layouts
 * the whole block gets a frame, and the ring around the avatar takes on the color of that frame.
 */
import { Text, View } from 'react-native';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { toneFor } from '@/theme/avatars';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { BannerArt } from '@/ui/art/BannerArt';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Pop } from '@/ui/motion/Pop';
import { Pill } from '@/ui/Pill';
import { useLayout } from '@/ui/useLayout';
import { ProfileActions } from './ProfileActions';

interface ProfileHeroProps {
  person: UserSummary;
  /**
   * Has three states: true gives the verified pill, false the brass one, and null neither, because
   * then nothing is known.
   */
  verified: boolean | null;
  blocked: boolean;
}

export function ProfileHero({ person, verified, blocked }: ProfileHeroProps) {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { id, displayName, username, about } = person;
  // The avatar's top margin follows from this: -size / 2 - 18 is -84 for 132 and -74 for 112. The
  // 18 makes up for the gap of 14 in hero and the padding of 4 in avatar, so the center of the
  // picture lies on the lower edge of the banner. Change these numbers together.
  const size = isWide ? 132 : 112;

  return (
    <View style={[styles.hero, isWide && styles.framed]}>
      <View style={styles.banner}>
        <BannerArt color={toneFor(id)} seed={id} />
      </View>
      <Pop style={[styles.avatar, { marginTop: -size / 2 - 18 }, isWide && styles.onPanel]}>
        <Avatar name={displayName} size={size} />
      </Pop>
      <MotionView style={[styles.names, fadeIn]}>
        <Text role="heading" style={styles.name}>
          {displayName}
        </Text>
        {!!username && (
          <Text selectable style={styles.handle}>
            @{username}
          </Text>
        )}
        {!!about && <Text style={styles.about}>{about}</Text>}
      </MotionView>
      <MotionView style={[styles.pills, fadeIn]}>
        {verified && <Pill icon="shieldCheck" label={t('profile.verified')} />}
        {verified === false && <Pill icon="shield" tone="brass" label={t('profile.notVerified')} />}
        {blocked && <Pill icon="ban" tone="ember" label={t('profile.blocked')} />}
      </MotionView>
      <ProfileActions person={person} />
    </View>
  );
}

/**
 * The padding and background of avatar form the ring that sets it off from the banner. The ring
 * has to match what is behind it, hence onPanel.
 */
const useStyles = makeStyles((c, type) => ({
  hero: { gap: 14 },
  framed: {
    padding: 16,
    borderRadius: 28,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  banner: { height: 124, borderRadius: 20, overflow: 'hidden' },
  avatar: { alignSelf: 'center', padding: 4, borderRadius: 999, backgroundColor: c.bg },
  onPanel: { backgroundColor: c.panel },
  names: { gap: 2 },
  name: { ...type.title, textAlign: 'center' },
  handle: { ...type.bodyMuted, textAlign: 'center' },
  about: { ...type.body, marginTop: 8, textAlign: 'center' },
  pills: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 8 },
}));
