/*
 * Plays nothing, so that code for calls can run in Node.
 */
import type * as phone from './callAudio';

export const callAudio: phone.CallAudio = {
  supportsSpeakerToggle: true,
  startRingtone() {},
  stopRingtone() {},
  startOutgoing() {},
  startInCall() {},
  setSpeakerphone() {},
  setOutputMuted() {},
  attachRemoteAudio() {},
  stop() {},
};
