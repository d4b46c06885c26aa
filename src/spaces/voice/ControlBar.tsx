/*
 * Lays out the microphone, camera, screen, deafen and leave buttons in a RoomFooter. Their looks
 * come from the voice state passed in, and their presses go to store actions, so a button changes
 * only once a new voice state arrives.
 */
import { useT } from '@/i18n/translate';
import { has, P } from '../model/permissions';
import { cannotSpeak, type VoiceState } from '../model/voice';
import { useChannelPerms } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { RoomFooter } from './RoomFooter';
import { RoundBtn } from './RoundBtn';

/** The person's controls in their current voice room. */
export function ControlBar({ voice }: { voice: VoiceState }) {
  const t = useT();
  const { spaceId, channelId, selfVideo, selfStream, selfDeaf } = voice;
  // One permission decides over both the camera and the screen button; the sound buttons and
  // leaving do not depend on it.
  const mayStream = has(useChannelPerms(spaceId, channelId), P.STREAM);
  // Each action has a selector of its own, which returns the stored function itself and not a
  // fresh object.
  const toggleMute = useSpacesStore((state) => state.toggleMute);
  const toggleVideo = useSpacesStore((state) => state.toggleVideo);
  const toggleScreen = useSpacesStore((state) => state.toggleScreen);
  const toggleDeafen = useSpacesStore((state) => state.toggleDeafen);
  const leaveVoice = useSpacesStore((state) => state.leaveVoice);
  // The microphone goes by cannotSpeak, while the other buttons read the person's own self flags
  // directly.
  const isMuted = cannotSpeak(voice);

  return (
    <RoomFooter isConnected>
      <RoundBtn
        icon={isMuted ? 'mic-off' : 'mic'}
        label={t(isMuted ? 'spaces.voice.unmute' : 'spaces.voice.mute')}
        look={isMuted ? 'off' : 'plain'}
        onPress={toggleMute}
      />
      <RoundBtn
        icon={selfVideo ? 'videocam' : 'videocam-off'}
        label={t('spaces.ui.camera')}
        role="switch"
        aria-checked={selfVideo}
        look={selfVideo ? 'on' : 'plain'}
        disabled={!mayStream}
        onPress={toggleVideo}
      />
      <RoundBtn
        icon="tv-outline"
        label={t('spaces.ui.shareScreen')}
        role="switch"
        aria-checked={selfStream}
        look={selfStream ? 'on' : 'plain'}
        disabled={!mayStream}
        onPress={toggleScreen}
      />
      <RoundBtn
        icon={selfDeaf ? 'volume-mute' : 'headset'}
        label={t(selfDeaf ? 'spaces.voice.undeafen' : 'spaces.voice.deafen')}
        look={selfDeaf ? 'off' : 'plain'}
        onPress={toggleDeafen}
      />
      <RoundBtn
        icon="call"
        label={t('spaces.voice.disconnect')}
        look="leave"
        onPress={leaveVoice}
      />
    </RoomFooter>
  );
}
