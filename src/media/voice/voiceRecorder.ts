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
const NOTHING = {
  status: 'idle',
  durationMs: 0,
  levels: Array<number>(LIVE_BARS).fill(0),
} as const;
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
  /** "locked" goes on without a finger; "kept" has ended and waits for the person. */
  status: 'idle' | 'starting' | 'recording' | 'locked' | 'stopping' | 'kept';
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
  /** Ends the recording, which is there until it is finished or cancelled. */
  keep(): Promise<void>;
}

export type VoiceRecorder = StoreApi<VoiceRecorderState>;

/** For each recorder that is not idle, what ends its recording. */
const endings = new Set<() => unknown>();
whenInterrupted(() => {
  for (const end of endings) end();
});

export function createVoiceRecorder(): VoiceRecorder {
  let recording: SoundRecording | undefined;
  let measured: number[] = [];
  /** The finger can be quicker than the recorder. */
  let wish: 'lock' | 'discard' | undefined;
  let kept: VoiceRecording | undefined;

  const recorder = createStore<VoiceRecorderState>()((set, get) => {
    function measure(decibels: number) {
      const level = meteringToLevel(decibels);
      measured.push(level);
      const durationMs = recording?.durationMs ?? 0;
      set(({ levels }) => ({ durationMs, levels: [...levels.slice(1), level] }));
      if (durationMs >= MAX_DURATION_MS) get().finish();
    }

    /** Gives nothing when it is not wanted, was too short or has failed. */
    async function stop(isWanted: boolean): Promise<VoiceRecording | undefined> {
      if (get().status === 'starting') wish = 'discard';
      if (!recording || get().status === 'stopping') return undefined;
      set({ status: 'stopping', dragX: 0 });
      const durationMs = Math.round(recording.durationMs);
      const isKept = isWanted && durationMs >= MIN_DURATION_MS;
      const sound = await recording.stop().catch((error) => {
        console.warn('[voice] stop failed:', error);
        if (isKept) get().onError(tx('Recording failed. Please try again.'));
      });
      recording = undefined;
      if (sound && isKept) {
        const waveform = downsampleWaveform(measured);
        return { ...sound, durationMs, waveform, size: fileAt(sound.uri).size };
      }
      set(NOTHING);
      if (sound) await discard(sound);
      return undefined;
    }

    /** Gives what was kept, which is then no longer here. */
    function release() {
      const released = kept;
      kept = undefined;
      if (released) set(NOTHING);
      return released;
    }

    return {
      ...NOTHING,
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

      async finish() {
        const finished = release() ?? (await stop(true));
        if (!finished) return;
        set(NOTHING);
        get().onRecorded(finished);
      },

      async cancel() {
        const cancelled = release();
        await (cancelled ? discard(cancelled) : stop(false));
      },

      async keep() {
        kept ??= await stop(true);
        if (kept) set({ status: 'kept' });
      },
    };
  });
  recorder.subscribe(({ status, keep }) =>
    status === 'idle' ? endings.delete(keep) : endings.add(keep),
  );
  return recorder;
}

const discard = ({ uri }: { uri: string }) =>
  fileAt(uri)
    .delete()
    .catch(() => {});
