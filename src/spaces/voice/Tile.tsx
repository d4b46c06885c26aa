/*
 * Draws one member of a voice room as a tile of the size given by the caller. What it shows comes
 * from two places: the VoiceState passed in gives video, stream and mute flags, while the speaking
 * flag is read live from the spaces store. The tile keeps no state of its own and hands a press
 * back with the user's id.
 */
import { StyleSheet, Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { toneFor } from '@/theme/avatars';
import { shade } from '@/ui/art/tint';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { spacesStyles, useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { MemberAvatar } from '../members/MemberAvatar';
import { cannotHear, cannotSpeak, type VoiceState } from '../model/voice';
import { useSpacesStore } from '../state/spacesStore';
import { OFF_INK } from './RoundBtn';

interface TileProps {
  voice: VoiceState;
  width: number;
  height: number;
  /**
   * Gets the id of the pressed member, so one callback can serve the whole grid.
   */
  onPress: (userId: string) => void;
}

/** A member in a voice room. */
export function Tile({ voice, width, height, onPress }: TileProps) {
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const { spaceId, userId, selfVideo, selfStream, serverMute, serverDeaf } = voice;
  const { name } = useMemberDisplay(spaceId, userId);
  // Selects this member's entry instead of the whole map, so another person's speech doesn't
  // change the value selected here.
  const isSpeaking = useSpacesStore(({ speaking }) => speaking[userId]);
  const isShowing = selfVideo || selfStream;
  const backgroundColor = isShowing ? S.stage : shade(toneFor(userId), -0.35);
  // Follows the tile's height but stays within 56 to 96. A height of 222 gives 80, a height of 90
  // would give 32 and is raised to 56, and 360 would give 130 and is cut to 96.
  const avatarSize = Math.max(56, Math.min(96, Math.round(height * 0.36)));

  // Where two states apply, one wins: a stream hides the camera icon, and not hearing hides the
  // crossed-out microphone. OFF_INK marks a mute or deafening set by the server, as opposed to the
  // member's own. The ring is a separate layer drawn last, so starting to speak doesn't resize the
  // tile or move its content.
  return (
    <Hoverable
      aria-label={isSpeaking ? tx('{{name}}, speaking', { name }) : name}
      onPress={() => onPress(userId)}
      hoverStyle={{}}
      style={[styles.tile, { width, height, backgroundColor }]}
    >
      <MemberAvatar spaceId={spaceId} userId={userId} size={avatarSize} />
      {isShowing && (
        <Ico
          name={selfStream ? 'tv-outline' : 'videocam-outline'}
          size={28}
          color="rgba(255,255,255,0.35)"
          style={styles.corner}
        />
      )}
      <View style={styles.foot}>
        {selfStream && <Text style={styles.live}>{tx('LIVE')}</Text>}
        <View style={styles.tag}>
          {(cannotHear(voice) || cannotSpeak(voice)) && (
            <Ico
              name={cannotHear(voice) ? 'volume-mute' : 'mic-off'}
              size={14}
              color={serverMute || serverDeaf ? OFF_INK : '#FFFFFF'}
            />
          )}
          <Text numberOfLines={1} style={styles.name}>
            {name}
          </Text>
        </View>
      </View>
      {isSpeaking && <View style={styles.ring} />}
    </Hoverable>
  );
}

/**
 * The corner icon, foot and ring are positioned absolutely, which leaves the avatar alone in the
 * centred flow. Both the tag and the name may shrink, so a long name is cut short and the LIVE
 * badge keeps its width.
 */
const useStyles = spacesStyles((S) => ({
  tile: { borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
  corner: { position: 'absolute', top: 10, right: 10 },
  foot: {
    position: 'absolute',
    left: 8,
    right: 8,
    bottom: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  live: {
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 4,
    backgroundColor: S.dangerFill,
    color: S.onDanger,
    fontSize: 11,
    fontWeight: '700',
  },
  tag: {
    flexShrink: 1,
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 6,
    backgroundColor: 'rgba(0,0,0,0.55)',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
  },
  name: { flexShrink: 1, color: '#FFFFFF', fontSize: 13, fontWeight: '500' },
  ring: { ...StyleSheet.absoluteFill, borderRadius: 10, borderWidth: 3, borderColor: S.success },
}));
