import { callAudio } from '@/platform/calls/callAudio';
import type { Peer } from '../connection/peerMesh';
import type { CallRecord } from '../rules/callRecord';

/** What is heard of one call, and where. */
export class CallSound {
  speakerOn: boolean;
  outputMuted = false;
  /** Without a headset, "video" plays on the loudspeaker and "audio" on the earpiece. */
  readonly #kind: 'audio' | 'video';
  #playing: string[] = [];

  constructor({ kind, callType }: CallRecord) {
    this.speakerOn = kind === 'group' || callType === 'video';
    this.#kind = this.speakerOn ? 'video' : 'audio';
  }

  dial(): void {
    callAudio.startOutgoing(this.#kind);
    callAudio.setSpeakerphone(this.speakerOn);
  }

  talk(): void {
    callAudio.startInCall(this.#kind);
    callAudio.setSpeakerphone(this.speakerOn);
  }

  /** Between loudspeaker and earpiece; where there is only one, between sound and silence. */
  toggle(): void {
    if (callAudio.supportsSpeakerToggle) {
      this.speakerOn = !this.speakerOn;
      callAudio.setSpeakerphone(this.speakerOn);
    } else {
      this.outputMuted = !this.outputMuted;
      callAudio.setOutputMuted(this.outputMuted);
    }
  }

  /** These and no others. */
  play(peers: Peer[]): void {
    const playing = peers.map(({ deviceId }) => deviceId);
    for (const deviceId of this.#playing)
      if (!playing.includes(deviceId)) callAudio.attachRemoteAudio(deviceId, null);
    for (const { deviceId, session } of peers)
      callAudio.attachRemoteAudio(deviceId, session.remoteStream);
    this.#playing = playing;
  }

  stop(): void {
    this.play([]);
    callAudio.stop();
  }
}
