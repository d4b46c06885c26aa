/*
 * Builds the introduction at the top of a channel or thread: icon, title, an explaining line, the
 * topic if there is one, and a lock line for private spaces. Space, channel and permissions come
 * from the store, and nothing is drawn until both space and channel are there. In a small space,
 * `SpaceSetupCard` is added for people who may manage channels.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { ChannelIcon } from '../../kit/ChannelIcon';
import { Ico } from '../../kit/Ico';
import { spacesStyles, useS } from '../../kit/tokens';
import { isThread } from '../../model/channel';
import { has, P } from '../../model/permissions';
import { useChannel, useChannelPerms, useSpace } from '../../state/selectors';
import { SpaceSetupCard } from './SpaceSetupCard';

/**
 * Largest member count at which the setup card is shown: with 3 members it is there, with 4 it is
 * gone. It has to stay above 1, or the card would vanish before its invite step could be ticked.
 */
const YOUNG_SPACE_MEMBERS = 3;

/** Introduces the channel above its first message. */
export function Welcome({ spaceId, channelId }: { spaceId: string; channelId: string }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const space = useSpace(spaceId);
  const channel = useChannel(spaceId, channelId);
  // Used for the name in a thread's introduction, which becomes an empty string if the parent
  // isn't found.
  const parent = useChannel(spaceId, channel?.parentId);
  const manages = has(useChannelPerms(spaceId, channelId), P.MANAGE_CHANNELS);
  if (!space || !channel) return null;

  const { name, type, topic } = channel;
  // Without a system channel the fallback makes the comparison true, so each channel that isn't a
  // thread counts as the first one.
  const isFirstChannel = !isThread(type) && (space.systemChannelId ?? channelId) === channelId;
  return (
    <View style={styles.welcome}>
      <View style={styles.circle}>
        <ChannelIcon type={type} size={40} color={S.text} />
      </View>
      <Text style={styles.title}>{isThread(type) ? name : t('spaces.chan.welcome', { name })}</Text>
      <Text style={styles.text}>
        {isThread(type)
          ? t('spaces.chan.threadStart', { name: parent?.name ?? '' })
          : t('spaces.chan.start', { name })}
      </Text>
      {topic ? <Text style={styles.text}>{topic}</Text> : null}
      {space.mode === 'private' && (
        <View style={styles.row}>
          <Ico name="lock-closed" size={13} color={S.success} />
          <Text style={styles.sealed}>{t('spaces.chan.e2ee')}</Text>
        </View>
      )}
      {isFirstChannel && manages && space.memberCount <= YOUNG_SPACE_MEMBERS && (
        <SpaceSetupCard space={space} channelId={channelId} />
      )}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  welcome: { paddingHorizontal: 16, paddingBottom: 4, gap: 6 },
  circle: {
    width: 68,
    height: 68,
    marginBottom: 4,
    borderRadius: 34,
    backgroundColor: S.bg3,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { color: S.text, fontSize: 26, fontWeight: '800' },
  text: { color: S.text2, fontSize: 15, lineHeight: 22 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  sealed: { flexShrink: 1, color: S.successLight, fontSize: 13 },
}));
