/*
 * Plays the tones of a call and the sound of the other devices in a browser. At most one looping
 * tone runs at a time, while each device with a stream has its own audio element in a map. The
 * mute setting is kept beside the map, so it also reaches players that are created later.
 */
import type * as phone from './callAudio';
import { RINGBACK, RINGTONE, ROUND_SECONDS, roundOf, type Tone } from './tones';

const LOUDNESS = 0.08;

const players = new Map<string, HTMLAudioElement>();
let tone: AudioContext | null = null;
let isMuted = false;

export const callAudio: phone.CallAudio = {
  supportsSpeakerToggle: false,
  startRingtone: () => playTone(RINGTONE),
  stopRingtone: stopTone,
  startOutgoing: () => playTone(RINGBACK),
  startInCall: stopTone,
  setSpeakerphone() {},

  setOutputMuted(muted) {
    isMuted = muted;
    for (const player of players.values()) player.muted = muted;
  },

  attachRemoteAudio(deviceId, stream) {
    const known = players.get(deviceId);
    // A missing player counts as null. Attaching the same stream again, or detaching an unknown
    // device, therefore changes nothing and doesn't interrupt playback.
    if ((known?.srcObject ?? null) === stream) return;
    if (known) known.srcObject = null;
    players.delete(deviceId);
    if (stream)
      players.set(
        deviceId,
        Object.assign(new Audio(), { autoplay: true, muted: isMuted, srcObject: stream }),
      );
  },

  stop() {
    stopTone();
    isMuted = false;
  },
};

/** Loops one round of the tone, because timers run late in a background tab. */
function playTone(sound: Tone): void {
  stopTone();
  tone = new AudioContext();
  const { sampleRate } = tone;
  // At 48,000 samples per second, a round of 3 seconds has 144,000 samples.
  const buffer = tone.createBuffer(1, ROUND_SECONDS * sampleRate, sampleRate);
  buffer.copyToChannel(roundOf(sound, sampleRate, LOUDNESS), 0);
  const source = new AudioBufferSourceNode(tone, { buffer, loop: true });
  source.connect(tone.destination);
  source.start();
}

function stopTone(): void {
  void tone?.close();
  tone = null;
}
