/*
 * Draws only what it is given and reads nothing from the store, so a member's sheet and the
 * person's own profile can share it. The avatar overlaps the lower edge of the banner art, with
 * the status in its corner and the activity in a bubble beside it.
 */
import { Text, View } from 'react-native';
import { toneFor } from '@/theme/avatars';
import { BannerArt } from '@/ui/art/BannerArt';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Avatar } from '../kit/Avatar';
import { StatusGlyph } from '../kit/StatusGlyph';
import { spacesStyles } from '../kit/tokens';
import type { OwnStatus } from '../model/space';

interface ProfileBannerProps {
  userId: string;
  name: string;
  avatarUrl?: string | null;
  status: OwnStatus;
  activity?: string | null;
  color?: string;
  /** The background colour behind the banner. */
  ground: string;
}

/** The top of a profile, with banner, avatar, status and activity. */
export function ProfileBanner(props: ProfileBannerProps) {
  const { userId, name, avatarUrl, status, activity, color, ground } = props;
  const styles = useStyles();
  // Shared by the rings around the avatar and the status. Their padding looks like a gap only if
  // ground equals the colour of the surface behind.
  const cutOut = [styles.cutOut, { backgroundColor: ground }];

  return (
    <View>
      <View style={styles.banner}>
        <BannerArt color={color ?? toneFor(userId)} seed={userId} />
      </View>
      <View style={styles.portrait}>
        <View style={cutOut}>
          <Avatar id={userId} name={name} url={avatarUrl} size={80} />
          <View style={[cutOut, styles.status]}>
            <StatusGlyph status={status} size={18} />
          </View>
        </View>
        {activity ? (
          <MotionView style={[styles.bubble, fadeIn]}>
            <Text numberOfLines={2} style={styles.said}>
              {activity}
            </Text>
          </MotionView>
        ) : null}
      </View>
    </View>
  );
}

/**
 * The portrait moves up by 45, which is half of the avatar with its ring: 80 + 2 × 5 = 90. The
 * avatar's centre thus lies on the banner's lower edge, and a new avatar size needs a new margin.
 */
const useStyles = spacesStyles((S) => ({
  banner: { height: 100 },
  portrait: {
    marginTop: -45,
    paddingHorizontal: 12,
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: 8,
  },
  cutOut: { padding: 5, borderRadius: 99 },
  status: { position: 'absolute', right: 2, bottom: 2, padding: 4 },
  bubble: {
    flexShrink: 1,
    marginBottom: 14,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 14,
    borderTopLeftRadius: 4,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.card,
  },
  said: { color: S.text2, fontSize: 13.5 },
}));
