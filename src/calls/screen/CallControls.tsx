/*
 * Draws the buttons that act on a call: a bar with the media toggles and the red button, and the
 * pair that answers a ringing call. A press goes either to callService, which ends, rejects or
 * accepts the call, or to a toggle from mediaControls. The components keep no state of their own.
 * The icons and labels come from the call that is passed in, so the effect of a press shows once
 * the parent renders with a changed call.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { callAudio } from '@/platform/calls/callAudio';
import { mediaAdapter } from '@/platform/calls/mediaAdapter';
import { useCover } from '@/platform/system/cover';
import { makeStyles } from '@/theme/ThemeProvider';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Spoken } from '@/ui/Spoken';
import { callService } from '../callService';
import type { ActiveCall, LocalParticipant } from '../callStore';
import {
  flipCamera,
  toggleCamera,
  toggleMute,
  toggleScreenShare,
  toggleSpeaker,
} from '../mediaControls';
import { isInCall } from '../rules/callRecord';
import { CallButton } from './CallButton';
import { STAGE } from './stageColours';

/**
 * The red button doesn't depend on the status, so a call that isn't in progress yet can be ended
 * too. Its label differs between a group and a direct call, but both run the same endCall().
 */
export function CallControls({ call }: { call: ActiveCall }) {
  const t = useT();
  const styles = useStyles();
  return (
    <View style={styles.column}>
      <Spoken>
        {call.notice && (
          <MotionView style={fadeIn}>
            <Text style={styles.notice}>{call.notice}</Text>
          </MotionView>
        )}
      </Spoken>
      <View style={styles.bar}>
        {isInCall(call.status) && <MediaButtons local={call.local} />}
        <CallButton
          icon="phone"
          tone="red"
          label={t(call.kind === 'group' ? 'call.leave' : 'call.end')}
          onPress={() => callService.endCall()}
        />
      </View>
    </View>
  );
}

/**
 * Each icon shows the present state, and each label names what a press will do. With cameraOn
 * true, the icon is 'video' and the label is 'call.cameraOff'.
 */
function MediaButtons({ local }: { local: LocalParticipant }) {
  const t = useT();
  // speakerOn and outputMuted are alternatives. The platform's supportsSpeakerToggle decides which
  // of them the speaker button reads, while toggleSpeaker handles the press in both cases.
  const { cameraOn, micMuted, speakerOn, outputMuted, screenSharing } = local;
  // While the app is locked, screen sharing can be stopped but not started.
  const mayShare = useCover(({ cover }) => !cover) || screenSharing;
  // The useCover hook above has to stay on the left of the ||. On the right it would be skipped
  // while the screen is shared, and React needs the same hooks in every render.
  return (
    <>
      {cameraOn && <CallButton icon="cameraFlip" label={t('call.flip')} onPress={flipCamera} />}
      <CallButton
        icon={cameraOn ? 'video' : 'videoOff'}
        label={t(cameraOn ? 'call.cameraOff' : 'call.cameraOn')}
        active={!cameraOn}
        onPress={toggleCamera}
      />
      <CallButton
        icon={micMuted ? 'micOff' : 'mic'}
        label={t(micMuted ? 'call.unmute' : 'call.mute')}
        active={micMuted}
        onPress={toggleMute}
      />
      {callAudio.supportsSpeakerToggle ? (
        <CallButton
          icon="speaker"
          label={t(speakerOn ? 'call.speakerOff' : 'call.speakerOn')}
          active={speakerOn}
          onPress={toggleSpeaker}
        />
      ) : (
        <CallButton
          icon={outputMuted ? 'speakerOff' : 'speaker'}
          label={t(outputMuted ? 'call.soundOn' : 'call.soundOff')}
          active={outputMuted}
          onPress={toggleSpeaker}
        />
      )}
      {mediaAdapter.canShareScreen() && mayShare && (
        <CallButton
          icon="screen"
          label={t(screenSharing ? 'call.stopSharing' : 'call.shareScreen')}
          active={screenSharing}
          onPress={toggleScreenShare}
        />
      )}
    </>
  );
}

/** The buttons of a call that rings here. */
export function AnswerButtons({ call }: { call: ActiveCall }) {
  const t = useT();
  const styles = useStyles();
  // The icon follows callType and the label follows kind, independently: a group video call shows
  // 'video' with 'call.join'.
  return (
    <View style={styles.answers}>
      <CallButton
        big
        icon="phone"
        tone="red"
        label={t('call.decline')}
        onPress={() => callService.rejectCall()}
      />
      <CallButton
        big
        icon={call.callType === 'video' ? 'video' : 'phone'}
        tone="green"
        label={t(call.kind === 'group' ? 'call.join' : 'call.accept')}
        onPress={() => callService.acceptCall()}
      />
    </View>
  );
}

/**
 * With the camera on and screen sharing possible, the bar holds six buttons, so flexWrap lets them
 * continue on another line of a narrow screen.
 */
const useStyles = makeStyles((_c, type) => ({
  column: { alignItems: 'center', gap: 10 },
  notice: { ...type.label, color: STAGE.amber, textAlign: 'center' },
  bar: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    gap: 6,
    padding: 8,
    borderRadius: 35,
    backgroundColor: STAGE.shade,
  },
  answers: { flexDirection: 'row', justifyContent: 'center', gap: 88, paddingBottom: 16 },
}));
