import InCallManager from 'react-native-incall-manager';
import { RINGING_VIBRATION_MS } from './tones';

type Kind = 'audio' | 'video';

export interface CallAudio {
  /** Without an earpiece, the sound can be muted instead. */
  supportsSpeakerToggle: boolean;
  startRingtone(): void;
  stopRingtone(): void;
  /** The caller hears it ring. */
  startOutgoing(kind: Kind): void;
  startInCall(kind: Kind): void;
  setSpeakerphone(isOn: boolean): void;
  setOutputMuted(isMuted: boolean): void;
  /** Plays what a device sends, or no longer. Called again and again with the same stream. */
  attachRemoteAudio(deviceId: string, stream: MediaStream | null): void;
  /** Ends all of it. */
  stop(): void;
}

let started: Kind | null = null;

export const callAudio: CallAudio = {
  supportsSpeakerToggle: true,
  startRingtone: () =>
    InCallManager.startRingtone('_DEFAULT_', RINGING_VIBRATION_MS, 'default', -1),
  stopRingtone: () => InCallManager.stopRingtone(),

  startOutgoing(media) {
    started = media;
    InCallManager.start({ media, ringback: '_DTMF_' });
  },

  startInCall(media) {
    started = media;
    InCallManager.stopRingback();
    InCallManager.start({ media });
  },

  setSpeakerphone(isOn) {
    // Left to itself it takes a headset if there is one, else the loudspeaker for video only.
    const isUsual = isOn === (started === 'video');
    InCallManager.setForceSpeakerphoneOn((isUsual ? null : isOn) as boolean);
  },

  setOutputMuted() {},
  // The phone plays whatever arrives.
  attachRemoteAudio() {},

  stop() {
    InCallManager.stopRingtone();
    if (started) InCallManager.stop();
    started = null;
  },
};
