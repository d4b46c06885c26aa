import InCallManager from 'react-native-incall-manager';
import { RINGING_VIBRATION_MS } from './tones';

type Kind = 'audio' | 'video';

export interface CallAudio {
  /** False on devices without an earpiece, where the sound can be muted instead. */
  supportsSpeakerToggle: boolean;
  startRingtone(): void;
  stopRingtone(): void;
  /** Plays the ringback tone that the caller hears. */
  startOutgoing(kind: Kind): void;
  startInCall(kind: Kind): void;
  setSpeakerphone(isOn: boolean): void;
  setOutputMuted(isMuted: boolean): void;
  /**
   * Plays the stream of a device, or stops it if the stream is null. Can be called repeatedly with
   * the same stream.
   */
  attachRemoteAudio(deviceId: string, stream: MediaStream | null): void;
  /** Stops ringing, and resets the device's sound settings after the call. */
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
    // By default, the package uses a headset if there is one. Otherwise it uses the loudspeaker for
    // video calls and the earpiece for audio calls.
    const isUsual = isOn === (started === 'video');
    InCallManager.setForceSpeakerphoneOn((isUsual ? null : isOn) as boolean);
  },

  setOutputMuted() {},
  // The phone plays all received audio by itself.
  attachRemoteAudio() {},

  stop() {
    InCallManager.stopRingtone();
    if (started) InCallManager.stop();
    started = null;
  },
};
