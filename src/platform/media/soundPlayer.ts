import { createAudioPlayer, setAudioModeAsync } from 'expo-audio';
import { outsideCall } from './callHold';

export interface SoundStatus {
  isPlaying: boolean;
  positionMs: number;
  /** 0 until it is known. */
  durationMs: number;
  hasEnded: boolean;
  /** The file is damaged, or of a kind that this device does not play. */
  hasFailed: boolean;
}

export interface SoundPlayer {
  play(): void;
  pause(): void;
  seekTo(positionMs: number): void;
  /** Voices keep their pitch. */
  setRate(rate: number): void;
  close(): void;
}

/** Opens a sound file, which stays silent until it is told to play. */
export function openSound(uri: string, onStatus: (status: SoundStatus) => void): SoundPlayer {
  // What other apps play stops meanwhile.
  const ready = setAudioModeAsync({ interruptionMode: 'doNotMix' }).catch(() => {});
  const player = createAudioPlayer(uri, { updateInterval: 100 });
  let isWanted = false;
  player.addListener('playbackStatusUpdate', (status) =>
    onStatus({
      isPlaying: status.playing || (isWanted && !status.isLoaded),
      positionMs: status.currentTime * 1000,
      durationMs: Math.max(0, status.duration * 1000) || 0,
      hasEnded: status.didJustFinish,
      hasFailed: Boolean(status.error),
    }),
  );
  return {
    play() {
      isWanted = true;
      ready.then(() => isWanted && player.play());
    },
    pause() {
      isWanted = false;
      player.pause();
    },
    seekTo: (positionMs) => void player.seekTo(positionMs / 1000).catch(() => {}),
    setRate: (rate) => player.setPlaybackRate(rate, 'high'),
    close() {
      isWanted = false;
      // Not `remove`, which only takes it off a list and lets it play on.
      player.release();
      // Setting any mode would put a running call on the loudspeaker.
      outsideCall(() => setAudioModeAsync({ interruptionMode: 'mixWithOthers' }).catch(() => {}));
    },
  };
}
