/*
 * Shows who wrote a message and when, as an avatar, a name line and a time that can be used
 * separately. MessageItem combines all three, while JoinRow needs only the time. Name, color and
 * role come from useMemberDisplay for the space, but the picture and the bot flag are read from
 * the store's users, where the author may be missing.
 */
import { type StyleProp, Text, type TextStyle, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Avatar } from '../../kit/Avatar';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { spacesStyles, useS } from '../../kit/tokens';
import { useMemberDisplay } from '../../kit/useMemberDisplay';
import type { SpaceMessage } from '../../model/message';
import { useSpacesPrefs } from '../../state/spacesPrefs';
import { useSpacesStore } from '../../state/spacesStore';
import { useFormatTime } from '../formatTime';

interface AuthorProps {
  message: SpaceMessage;
  onPress: (userId: string) => void;
}

export function AuthorAvatar({ message: { spaceId, authorId }, onPress }: AuthorProps) {
  const t = useT();
  const styles = useStyles();
  const { name } = useMemberDisplay(spaceId, authorId);
  // Selects only the address, so other changes to the user do not render the avatar again. It is
  // undefined while the user is not in the store.
  const url = useSpacesStore(({ users }) => users[authorId]?.avatarUrl);
  return (
    <Hoverable
      aria-label={t('spaces.msg.profile', { name })}
      onPress={() => onPress(authorId)}
      hoverStyle={{}}
      style={styles.avatar}
    >
      <Avatar id={authorId} name={name} url={url} size={40} />
    </Hoverable>
  );
}

/**
 * The compact line shares its row with the text, so it is at most 200 wide and does not wrap. It
 * leaves out the role icon, the time and the marks for encrypted and pinned messages. MessageItem
 * shows the time in the left column instead.
 */
export function AuthorLine({ message, compact, onPress }: AuthorProps & { compact: boolean }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const { spaceId, authorId, createdAt, encrypted, pinned } = message;
  const { name, color, role } = useMemberDisplay(spaceId, authorId);
  const isBot = useSpacesStore(({ users }) => users[authorId]?.isBot);
  // With 'dot' the role color fills a small circle, with 'names' it replaces the text color of the
  // name. Any other value shows no color, and neither does a member without one.
  const roleColors = useSpacesPrefs((prefs) => prefs.roleColors);

  return (
    <View style={[styles.line, compact ? styles.compactLine : styles.wrapping]}>
      {roleColors === 'dot' && color && <View style={[styles.dot, { backgroundColor: color }]} />}
      <Text
        numberOfLines={1}
        onPress={() => onPress(authorId)}
        style={[
          compact ? styles.compactName : styles.name,
          roleColors === 'names' && color && { color },
        ]}
      >
        {name}
      </Text>
      {!compact && role?.icon ? <Text style={styles.time}>{role.icon}</Text> : null}
      {isBot && (
        <View style={styles.tag}>
          {!compact && <Ico name="checkmark" size={10} color={S.onAccent} />}
          <Text style={styles.app}>{t('spaces.msg.app')}</Text>
        </View>
      )}
      {!compact && (
        <>
          <MessageTime iso={createdAt} long />
          {encrypted && (
            <View role="img" aria-label={t('common.endToEnd')}>
              <Ico name="lock-closed" size={11} color={S.success} />
            </View>
          )}
          {pinned && (
            <View role="img" aria-label={t('chats.pinned')}>
              <Ico name="pin" size={12} color={S.warning} />
            </View>
          )}
        </>
      )}
    </View>
  );
}

interface MessageTimeProps {
  iso: string;
  /**
   * Passed on to formatTime. The narrow time column in MessageItem leaves it out.
   */
  long?: boolean;
  /**
   * Applied after the default style, so the caller wins. MessageItem lowers the font size from 12
   * to 10.5 this way.
   */
  style?: StyleProp<TextStyle>;
}

export function MessageTime({ iso, long, style }: MessageTimeProps) {
  const styles = useStyles();
  const formatTime = useFormatTime();
  return (
    <Text numberOfLines={1} style={[styles.time, style]}>
      {formatTime(iso, long)}
    </Text>
  );
}

/**
 * The names may shrink and are limited to one line, so a long name is cut off before it pushes the
 * tag out of a compact line.
 */
const useStyles = spacesStyles((S) => ({
  avatar: { marginTop: 2, borderRadius: 20 },
  line: { minHeight: 22, flexDirection: 'row', alignItems: 'center', columnGap: 6 },
  wrapping: { flexWrap: 'wrap' },
  compactLine: { maxWidth: 200 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  name: { flexShrink: 1, color: S.text, fontSize: 16, fontWeight: '600' },
  compactName: { flexShrink: 1, color: S.text, fontSize: 14.5, fontWeight: '600' },
  tag: {
    paddingHorizontal: 4,
    paddingVertical: 1,
    borderRadius: 3,
    backgroundColor: S.accent,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
  },
  app: { color: S.onAccent, fontSize: 10, fontWeight: '700' },
  time: { color: S.text3, fontSize: 12 },
}));
