/*
 * Renders the people in a voice channel as pressable rows with their avatar, name and voice
 * states. The channel's voice states come from a selector, and each row looks up the name and the
 * speaking state of its own person. Pressing a row passes the user id up to the owner of the list,
 * which decides what opens.
 */
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { Pill } from '../kit/Pill';
import { spacesStyles, useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { MemberAvatar } from '../members/MemberAvatar';
import type { SpaceChannel } from '../model/channel';
import type { VoiceState } from '../model/voice';
import { useVoiceMembers } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';

interface VoiceMembersProps {
  channel: SpaceChannel;
  onPressUser: (userId: string) => void;
}

/** Lists the members in a voice channel. The audience of a stage is only counted. */
export function VoiceMembers({ channel, onPressUser }: VoiceMembersProps) {
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const all = useVoiceMembers(channel.spaceId, channel.id);
  // Comes after the hooks, which must run in the same order on every render. An empty channel then
  // takes up no space, not even the list's margin.
  if (all.length === 0) return null;

  // On a stage, suppressed members are the audience. With 5 members of whom 3 are suppressed, 2
  // rows are listed and `count` is 3. In other channels nothing is filtered out, so `count` is 0
  // and the last row is left out.
  const listed = channel.type === 'stage' ? all.filter(({ suppress }) => !suppress) : all;
  const count = all.length - listed.length;

  return (
    <View style={styles.list}>
      {listed.map((voice) => (
        <Person key={voice.userId} voice={voice} onPress={onPressUser} />
      ))}
      {count > 0 && (
        <View style={styles.row}>
          <Ico name="people" size={15} color={S.text3} />
          <Text style={styles.listening}>{tx('{{count}} listening', { count })}</Text>
        </View>
      )}
    </View>
  );
}

/**
 * A mute or deafening by the server takes precedence over the person's own: the icon appears once
 * if either is set, and is red if the server's is.
 */
function Person({ voice, onPress }: { voice: VoiceState; onPress: (userId: string) => void }) {
  const { spaceId, userId, serverMute, serverDeaf } = voice;
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const { name } = useMemberDisplay(spaceId, userId);
  // Selects a single person's entry, so that a change in who is speaking renders just the rows
  // concerned.
  const isSpeaking = useSpacesStore(({ speaking }) => speaking[userId]);

  return (
    <Hoverable
      aria-label={tx('{{name}} in voice', { name })}
      onPress={() => onPress(userId)}
      style={styles.row}
    >
      <MemberAvatar spaceId={spaceId} userId={userId} size={22} showsSpeaking />
      <Text numberOfLines={1} style={[styles.name, isSpeaking && styles.speaking]}>
        {name}
      </Text>
      {voice.selfStream && <Pill text={tx('LIVE')} color={S.danger} />}
      {voice.selfVideo && <Ico name="videocam" size={14} color={S.text3} />}
      {(serverMute || voice.selfMute) && (
        <Ico name="mic-off" size={14} color={serverMute ? S.danger : S.text3} />
      )}
      {(serverDeaf || voice.selfDeaf) && (
        <Ico name="volume-mute" size={14} color={serverDeaf ? S.danger : S.text3} />
      )}
    </Hoverable>
  );
}

const useStyles = spacesStyles((S) => ({
  list: { marginLeft: 28, marginBottom: 4 },
  row: {
    minHeight: 30,
    paddingHorizontal: 8,
    borderRadius: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
  },
  name: { flex: 1, color: S.text2, fontSize: 13.5 },
  speaking: { color: S.text },
  listening: { color: S.text3, fontSize: 12.5 },
}));
