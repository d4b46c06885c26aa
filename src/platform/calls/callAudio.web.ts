import type * as phone from './callAudio';

/** Hertz, and the seconds of each round from which to which they sound. */
interface Tone {
  pitches: number[];
  beats: [from: number, to: number][];
}

const ROUND_SECONDS = 3;
const RINGTONE: Tone = {
  pitches: [660, 880],
  beats: [
    [0, 0.35],
    [0.5, 0.85],
    [1, 1.35],
  ],
};
const RINGBACK: Tone = {
  pitches: [400, 425],
  beats: [
    [0, 0.4],
    [0.6, 1],
  ],
};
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

/** One round that loops: a tab in the background gets its timers late. */
function playTone({ pitches, beats }: Tone): void {
  stopTone();
  tone = new AudioContext();
  const { sampleRate } = tone;
  const buffer = tone.createBuffer(1, ROUND_SECONDS * sampleRate, sampleRate);
  const samples = buffer.getChannelData(0);
  for (const [from, to] of beats)
    for (let at = Math.round(from * sampleRate); at < to * sampleRate; at++) {
      const time = at / sampleRate;
      // Without a slope at each end, it clicks.
      const slope = Math.min(1, (time - from) * 50, (to - time) * 50);
      const wave = pitches.reduce((sum, pitch) => sum + Math.sin(2 * Math.PI * pitch * time), 0);
      samples[at] = wave * slope * LOUDNESS;
    }
  const source = new AudioBufferSourceNode(tone, { buffer, loop: true });
  source.connect(tone.destination);
  source.start();
}

function stopTone(): void {
  void tone?.close();
  tone = null;
}
