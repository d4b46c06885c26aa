/*
 * Picks the buttons below a stage from the person's place in it. Someone who has not joined gets a
 * join button alone. After that, suppress separates listeners, who can raise a hand, from
 * speakers, who can mute or step down, and moderators get further buttons to start or end the
 * stage.
 */
import { StyleSheet } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import type { SpaceChannel } from '../model/channel';
import { has, P } from '../model/permissions';
import { cannotSpeak, type VoiceState } from '../model/voice';
import { useChannelPerms } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { moderateVoice } from './moderateVoice';
import { RoomFooter } from './RoomFooter';
import { RoundBtn } from './RoundBtn';

interface StageControlsProps {
  channel: SpaceChannel;
  /** Undefined while the person has not joined the stage. */
  mine?: VoiceState;
  isLive: boolean;
  isModerator: boolean;
  onStart: () => void;
}

export function StageControls({ channel, mine, isLive, isModerator, onStart }: StageControlsProps) {
  const t = useT();
  const tx = useTx();
  // Matters for the join button only; nothing after joining asks for it.
  const mayConnect = has(useChannelPerms(channel.spaceId, channel.id), P.CONNECT);
  const run = useSpacesStore((state) => state.run);
  const joinVoice = useSpacesStore((state) => state.joinVoice);
  const leaveVoice = useSpacesStore((state) => state.leaveVoice);
  const toggleMute = useSpacesStore((state) => state.toggleMute);

  // Returns only after all hooks have run. Below this point mine is known to be set.
  if (!mine)
    return (
      <RoomFooter isConnected={false}>
        <Button
          kind="success"
          icon="radio"
          title={t(isLive ? 'spaces.stage.joinListener' : 'spaces.stage.join')}
          disabled={!mayConnect}
          onPress={() => joinVoice(channel.id)}
          style={styles.join}
        />
      </RoomFooter>
    );

  // The request is kept as a time, and having one at all means that the hand is up.
  const isRaised = Boolean(mine.requestToSpeakAt);
  // Sends the opposite of what is shown now. Only raising the hand is confirmed with a text;
  // lowering it is silent.
  const toggleHand = () =>
    run(
      (backend) => backend.updateVoice({ requestToSpeak: !isRaised }),
      isRaised ? undefined : t('spaces.stage.handRaised'),
    );
  const end = () => run((backend) => backend.endStage(channel.id), t('spaces.stage.ended'));

  // A moderator can also be a listener. On a live stage such a person sees the raise-hand button,
  // the one to end the stage, the one to move up and the one to leave. Moving up sends suppress:
  // false at once, without a request.
  return (
    <RoomFooter isConnected>
      {mine.suppress ? (
        <RoundBtn
          icon="hand-left"
          label={t(isRaised ? 'spaces.stage.lowerHand' : 'spaces.stage.raiseHand')}
          look={isRaised ? 'on' : 'plain'}
          onPress={toggleHand}
        />
      ) : (
        <>
          <RoundBtn
            icon={cannotSpeak(mine) ? 'mic-off' : 'mic'}
            label={t('spaces.stage.toggleMute')}
            role="switch"
            aria-checked={!cannotSpeak(mine)}
            look={cannotSpeak(mine) ? 'off' : 'on'}
            onPress={toggleMute}
          />
          <RoundBtn
            icon="arrow-down"
            label={t('spaces.stage.moveToAudience')}
            onPress={() => moderateVoice(mine, { suppress: true })}
          />
        </>
      )}
      {isModerator && !isLive && (
        <Button icon="radio" title={t('spaces.stage.start')} onPress={onStart} />
      )}
      {isModerator && isLive && (
        <Button small kind="danger" title={t('spaces.stage.end')} onPress={end} />
      )}
      {isModerator && mine.suppress && (
        <RoundBtn
          icon="arrow-up"
          label={tx('Move to stage')}
          onPress={() => moderateVoice(mine, { suppress: false })}
        />
      )}
      <RoundBtn icon="exit-outline" label={tx('Leave stage')} look="leave" onPress={leaveVoice} />
    </RoomFooter>
  );
}

const styles = StyleSheet.create({ join: { minWidth: 240, minHeight: 44 } });
