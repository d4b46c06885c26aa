import { createStore, type StoreApi } from 'zustand';
import { tx } from '@/i18n/phrases';
import { callHolds, NOT_DURING_A_CALL } from '@/platform/media/callHold';
import { askForMicrophone, recordSound, type SoundRecording } from '@/platform/media/soundRecorder';
import { whenInterrupted } from '@/platform/media/whenInterrupted';
import { fileAt } from '@/platform/storage/files';
import { downsampleWaveform, meteringToLevel } from '../waveform';
import { useVoicePlayback } from './voicePlayback';

/** How many of the last levels are shown while recording. */
export const LIVE_BARS = 36;
const SILENCE = Array<number>(LIVE_BARS).fill(0);
/** Shorter ones were a slip of the finger. */
const MIN_DURATION_MS = 700;
const MAX_DURATION_MS = 900_000;

export interface VoiceRecording {
  /** The file is the receiver's to move or delete. */
  uri: string;
  mimeType: string;
  durationMs: number;
  waveform: number[];
  /** 0 when it is not known. */
  size: number;
}

export interface VoiceRecorderState {
  /** "locked" goes on without a finger. */
  status: 'idle' | 'starting' | 'recording' | 'locked' | 'stopping';
  durationMs: number;
  /** From 0 to 1, the oldest first. */
  levels: number[];
  /** How far the finger has slid to the left, as a negative number. */
  dragX: number;
  onRecorded(recording: VoiceRecording): void;
  onError(text: string): void;

  /** Gives whether a recording began. */
  start(): Promise<boolean>;
  lock(): void;
  /** Ends the recording and hands it over. */
  finish(): Promise<void>;
  /** Ends the recording and throws it away. */
  cancel(): Promise<void>;
}

export type VoiceRecorder = StoreApi<VoiceRecorderState>;

/** For each recorder that is not idle, what throws its recording away. */
const discards = new Set<() => unknown>();
whenInterrupted(() => {
  for (const discard of discards) discard();
});

export function createVoiceRecorder(): VoiceRecorder {
  let recording: SoundRecording | undefined;
  let measured: number[] = [];
  /** The finger can be quicker than the recorder. */
  let wish: 'lock' | 'discard' | undefined;

  const recorder = createStore<VoiceRecorderState>()((set, get) => {
    function measure(decibels: number) {
      const level = meteringToLevel(decibels);
      measured.push(level);
      const durationMs = recording?.durationMs ?? 0;
      set(({ levels }) => ({ durationMs, levels: [...levels.slice(1), level] }));
      if (durationMs >= MAX_DURATION_MS) get().finish();
    }

    async function stop(isWanted: boolean) {
      if (get().status === 'starting') wish = 'discard';
      if (!recording || get().status === 'stopping') return;
      set({ status: 'stopping', dragX: 0 });
      const durationMs = Math.round(recording.durationMs);
      const isKept = isWanted && durationMs >= MIN_DURATION_MS;
      const sound = await recording.stop().catch((error) => {
        console.warn('[voice] stop failed:', error);
        if (isKept) get().onError(tx('Recording failed. Please try again.'));
      });
      recording = undefined;
      set({ status: 'idle', durationMs: 0, levels: SILENCE });
      if (!sound) return;
      const file = fileAt(sound.uri);
      if (!isKept) return file.delete().catch(() => {});
      const waveform = downsampleWaveform(measured);
      get().onRecorded({ ...sound, durationMs, waveform, size: file.size });
    }

    return {
      status: 'idle',
      durationMs: 0,
      levels: SILENCE,
      dragX: 0,
      onRecorded: () => {},
      onError: () => {},

      async start() {
        if (get().status !== 'idle') return false;
        if (callHolds('speaker')) {
          get().onError(tx(NOT_DURING_A_CALL));
          return false;
        }
        wish = undefined;
        set({ status: 'starting' });
        try {
          const access = await askForMicrophone();
          if (access !== 'allowed') {
            // Whoever has just agreed has let go of the button, and presses again.
            set({ status: 'idle' });
            if (access === 'refused')
              get().onError(tx('Allow microphone access in Settings to record voice messages.'));
            return false;
          }
          useVoicePlayback.getState().pause();
          measured = [];
          recording = await recordSound(measure);
        } catch (error) {
          console.warn('[voice] start failed:', error);
          set({ status: 'idle' });
          get().onError(tx('Could not start recording.'));
          return false;
        }
        set({ status: wish === 'lock' ? 'locked' : 'recording' });
        if (wish === 'discard') await stop(false);
        return true;
      },

      lock() {
        const { status } = get();
        if (status === 'starting') wish = 'lock';
        if (status === 'recording') set({ status: 'locked', dragX: 0 });
      },

      finish: () => stop(true),
      cancel: () => stop(false),
    };
  });
  recorder.subscribe(({ status, cancel }) =>
    status === 'idle' ? discards.delete(cancel) : discards.add(cancel),
  );
  return recorder;
}
