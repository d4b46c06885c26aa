import { callAudio } from '@/platform/calls/callAudio';
import type { Peer } from '../connection/peerMesh';
import type { CallRecord } from '../rules/callRecord';

/** The sound of one call, and where it is played. */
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

  /**
   * Switches between loudspeaker and earpiece. On devices with only one output, mutes and unmutes
   * it.
   */
  toggle(): void {
    if (callAudio.supportsSpeakerToggle) {
      this.speakerOn = !this.speakerOn;
      callAudio.setSpeakerphone(this.speakerOn);
    } else {
      this.outputMuted = !this.outputMuted;
      callAudio.setOutputMuted(this.outputMuted);
    }
  }

  /** Plays the sound of these peers, and stops the sound of all others. */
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
