/*
 * Fills the picture area of a call. A group call goes to the grid. A direct call shows one large
 * picture and, if this device sends video, a small one in the corner. The padding in `clear` moves
 * the tiles out from under the header and the controls, but a video is positioned absolutely and
 * still runs behind them.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import type { ActiveCall, CallParticipant } from '../callStore';
import { CallVideoView } from './CallVideoView';
import { GroupCallGrid } from './GroupCallGrid';
import { ParticipantTile } from './ParticipantTile';
import { STAGE } from './stageColours';

interface CallStageProps {
  call: ActiveCall;
  /** The space that the header and the controls cover. */
  clear: { paddingTop: number; paddingBottom: number };
}

export function CallStage({ call, clear }: CallStageProps) {
  if (call.kind === 'direct') return <DirectStage call={call} clear={clear} />;
  return (
    <View style={[styles.stage, styles.margins, clear]}>
      <GroupCallGrid call={call} />
    </View>
  );
}

/**
 * Shows the other person, and this device's video in a corner. A tap on the corner swaps the two.
 */
function DirectStage({ call, clear }: CallStageProps) {
  const tx = useTx();
  const [wantsSwap, setWantsSwap] = useState(false);
  const { picture, facing } = call.local;
  // The list can be empty. Then this device's own video, if there is one, fills the stage, and
  // there is nothing to swap.
  const [other] = call.participants;
  // zOrder is 0 for the large place and 1 for the corner, so that the small video lies above the
  // large one.
  const own = (zOrder: number) =>
    picture && <CallVideoView picture={picture} mirror={facing === 'user'} zOrder={zOrder} />;
  if (!other) return <View style={styles.stage}>{own(0)}</View>;

  // wantsSwap survives when the own picture goes away, but has no effect without one. The other
  // person then returns to the large place, and the swap comes back with the picture.
  const isSwapped = wantsSwap && picture !== null;
  return (
    <View style={[styles.stage, styles.margins, clear]}>
      {isSwapped ? own(0) : <Other participant={other} />}
      {picture && (
        <Pressable
          role="button"
          aria-label={tx('Swap videos')}
          onPress={() => setWantsSwap(!wantsSwap)}
          style={[styles.corner, { top: clear.paddingTop }]}
        >
          {isSwapped ? <Other participant={other} inCorner /> : own(1)}
        </Pressable>
      )}
    </View>
  );
}

/**
 * Without a picture, the participant's tile stands in, in its compact form if it is in the corner.
 */
function Other({ participant, inCorner }: { participant: CallParticipant; inCorner?: boolean }) {
  const { picture, screenSharing } = participant;
  if (!picture) return <ParticipantTile participant={participant} compact={inCorner} />;
  return <CallVideoView picture={picture} isScreen={screenSharing} zOrder={inCorner ? 1 : 0} />;
}

/**
 * Padding doesn't move an absolutely positioned child, which is why the corner gets its `top` from
 * clear.paddingTop separately.
 */
const styles = StyleSheet.create({
  stage: { flex: 1, backgroundColor: STAGE.ground },
  margins: { paddingHorizontal: 6 },
  corner: {
    position: 'absolute',
    right: 14,
    width: 108,
    height: 156,
    overflow: 'hidden',
    borderRadius: 20,
    borderWidth: 1,
    borderColor: STAGE.glassHovered,
  },
});
