import { createAudioPlayer, setAudioModeAsync } from 'expo-audio';
import { outsideCall } from './callHold';

export interface SoundStatus {
  isPlaying: boolean;
  positionMs: number;
  /** 0 while unknown. */
  durationMs: number;
  hasEnded: boolean;
  /** The file is damaged, or this device can't play its format. */
  hasFailed: boolean;
}

export interface SoundPlayer {
  play(): void;
  pause(): void;
  seekTo(positionMs: number): void;
  /** Changes the speed without changing the pitch. */
  setRate(rate: number): void;
  close(): void;
}

/** Opens a sound file without playing it. */
export function openSound(uri: string, onStatus: (status: SoundStatus) => void): SoundPlayer {
  // Pauses the sound of other apps during playback.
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
      // `remove` would only take the player off a list, and it would keep playing.
      player.release();
      // During a call, changing the audio mode would switch the call to the loudspeaker.
      outsideCall(() => setAudioModeAsync({ interruptionMode: 'mixWithOthers' }).catch(() => {}));
    },
  };
}
