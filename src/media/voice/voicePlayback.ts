import { create } from 'zustand';
import { callHolds } from '@/platform/media/callHold';
import { openSound, type SoundPlayer, type SoundStatus } from '@/platform/media/soundPlayer';
import { whenInterrupted } from '@/platform/media/whenInterrupted';

type Playback = Pick<SoundStatus, 'isPlaying' | 'positionMs' | 'durationMs' | 'hasFailed'> & {
  rate: number;
};

interface VoicePlaybackState {
  /**
   * Voice notes that were started, by media id. Only one plays at a time, and the others keep their
   * position.
   */
  playbacks: Record<string, Playback>;
  /** The speed that was chosen last, which new notes use. */
  startRate: number;

  /**
   * Plays a note, from the position where it stopped. Does nothing during a call, which may have
   * started while the note was loading.
   */
  play(mediaId: string, uri: string, rate: number): void;
  /**
   * Plays a note after its download, unless the chat was closed, a call has started or another note
   * was chosen.
   */
  playWhenLoaded(mediaId: string, download: Promise<string>, rate: number): Promise<void>;
  /** Pauses the note that is playing. */
  pause(): void;
  seek(mediaId: string, positionMs: number): void;
  setRate(mediaId: string, rate: number): void;
  /** Call this when the note's message is gone. */
  stop(mediaId: string): void;
  /** Call this when the chat is closed. */
  reset(): void;
}

let current: { mediaId: string; player: SoundPlayer } | undefined;
/** The download of the note that is to play next. */
let awaited: Promise<string> | undefined;

export const useVoicePlayback = create<VoicePlaybackState>()((set, get) => {
  const change = (mediaId: string, changes: Partial<Playback>) =>
    set(({ playbacks }) => {
      const playback = playbacks[mediaId];
      return playback
        ? { playbacks: { ...playbacks, [mediaId]: { ...playback, ...changes } } }
        : {};
    });

  function close() {
    if (!current) return;
    const { mediaId, player } = current;
    current = undefined;
    player.close();
    change(mediaId, { isPlaying: false });
  }

  function forget(mediaId: string) {
    set(({ playbacks: { [mediaId]: _, ...playbacks } }) => ({ playbacks }));
  }

  function open(mediaId: string, uri: string): SoundPlayer {
    close();
    const player = openSound(uri, ({ hasEnded, ...status }) => {
      if (current?.player !== player) return;
      // A damaged recording can fail at the chosen position, so the next attempt starts over.
      change(mediaId, status.hasFailed ? { ...status, positionMs: 0 } : status);
      if (hasEnded || status.hasFailed) close();
      if (hasEnded) forget(mediaId);
    });
    current = { mediaId, player };
    return player;
  }

  return {
    playbacks: {},
    startRate: 1,

    play(mediaId, uri, rate) {
      if (callHolds('speaker')) return;
      const { positionMs = 0, durationMs = 0 } = get().playbacks[mediaId] ?? {};
      const isOpen = current?.mediaId === mediaId;
      const player = isOpen && current ? current.player : open(mediaId, uri);
      const playback = { isPlaying: true, positionMs, durationMs, hasFailed: false, rate };
      set(({ playbacks }) => ({ playbacks: { ...playbacks, [mediaId]: playback } }));
      if (!isOpen && positionMs > 0) player.seekTo(positionMs);
      player.setRate(rate);
      player.play();
    },

    async playWhenLoaded(mediaId, download, rate) {
      awaited = download;
      const uri = await download;
      if (awaited === download) get().play(mediaId, uri, rate);
    },

    pause() {
      awaited = undefined;
      current?.player.pause();
    },

    seek(mediaId, positionMs) {
      if (current?.mediaId === mediaId) current.player.seekTo(positionMs);
      change(mediaId, { positionMs });
    },

    setRate(mediaId, rate) {
      if (current?.mediaId === mediaId) current.player.setRate(rate);
      change(mediaId, { rate });
      set({ startRate: rate });
    },

    stop(mediaId) {
      if (current?.mediaId === mediaId) close();
      forget(mediaId);
    },

    reset() {
      awaited = undefined;
      close();
      set({ playbacks: {} });
    },
  };
});

whenInterrupted(() => useVoicePlayback.getState().pause());
