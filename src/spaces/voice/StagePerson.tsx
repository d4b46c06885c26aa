/*
 * Draws one person of a stage as a pressable avatar with a name, used for speakers and listeners
 * alike. The voice state decides the size and the badges, and a press reports the user id to the
 * caller, who chooses what it opens.
 */
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { Pill } from '../kit/Pill';
import { spacesStyles, useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { MemberAvatar } from '../members/MemberAvatar';
import { cannotSpeak, type VoiceState } from '../model/voice';

interface StagePersonProps {
  voice: VoiceState;
  /** The member who started the stage. */
  hostId?: string;
  onPress: (userId: string) => void;
}

export function StagePerson({ voice, hostId, onPress }: StagePersonProps) {
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const { spaceId, userId, suppress: isListener, requestToSpeakAt } = voice;
  // The member's own colour is used for the name; the theme's text colour steps in only where
  // there is none.
  const { name, color = S.text } = useMemberDisplay(spaceId, userId);
  // The tile is 28 wider than the avatar: 78 for a listener, 100 for a speaker. The Host mark and
  // the muted badge are for speakers only, so a host who moved to the audience loses the mark.
  const size = isListener ? 50 : 72;

  return (
    <Hoverable
      aria-label={name}
      onPress={() => onPress(userId)}
      style={[styles.person, { width: size + 28 }]}
    >
      <View>
        <MemberAvatar spaceId={spaceId} userId={userId} size={size} showsSpeaking />
        {requestToSpeakAt ? (
          <View style={[styles.badge, styles.hand]}>
            <Text style={styles.emoji}>✋</Text>
          </View>
        ) : null}
        {!isListener && cannotSpeak(voice) && (
          <View style={[styles.badge, styles.muted]}>
            <Ico name="mic-off" size={12} color={S.onDanger} />
          </View>
        )}
      </View>
      <Text numberOfLines={1} style={[styles.name, { color }]}>
        {name}
      </Text>
      {!isListener && userId === hostId && <Pill text={tx('Host')} color={S.success} />}
    </Hoverable>
  );
}

/**
 * Both badges share the right edge. The hand sits at the top and the microphone at the bottom, so
 * they can show together.
 */
const useStyles = spacesStyles((S) => ({
  person: { paddingVertical: 8, borderRadius: 8, alignItems: 'center', gap: 6 },
  badge: {
    position: 'absolute',
    right: -4,
    width: 24,
    height: 24,
    borderRadius: 12,
    borderWidth: 2,
    borderColor: S.bg2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  hand: { top: -4, backgroundColor: S.bg0 },
  emoji: { color: S.text, fontSize: 12 },
  muted: { bottom: -2, backgroundColor: S.dangerFill },
  name: { maxWidth: '100%', fontSize: 13, fontWeight: '500' },
}));
