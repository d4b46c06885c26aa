import { createStore, type StoreApi } from 'zustand';
import { tx } from '@/i18n/phrases';
import { randomUUID } from '@/platform/crypto/random';
import { callHolds, NOT_DURING_A_CALL } from '@/platform/media/callHold';
import { askForMicrophone, recordSound, type SoundRecording } from '@/platform/media/soundRecorder';
import { whenInterrupted } from '@/platform/media/whenInterrupted';
import { fileAt } from '@/platform/storage/files';
import { downsampleWaveform, meteringToLevel, resampleForDisplay } from '../waveform';
import { keepRecording, keptRecordings, type VoiceRecording } from './keptRecordings';
import { useVoicePlayback } from './voicePlayback';

/** How many of the last levels are shown while recording. */
export const LIVE_BARS = 36;
const NOTHING = {
  status: 'idle',
  durationMs: 0,
  levels: Array<number>(LIVE_BARS).fill(0),
} as const;
/** Shorter recordings were started by accident. */
const MIN_DURATION_MS = 700;
const MAX_DURATION_MS = 900_000;

export interface VoiceRecorderState {
  /**
   * "locked" continues without a finger. "kept" has ended and waits for the person to send or
   * discard it.
   */
  status: 'idle' | 'starting' | 'recording' | 'locked' | 'stopping' | 'kept';
  durationMs: number;
  /** Loudness from 0 to 1, the oldest first. */
  levels: number[];
  /** How far the finger has slid to the left, as a negative number. */
  dragX: number;
  /**
   * Called with a finished recording. Resolves when it was stored as a message, or will not be
   * sent. In the second case, the recording is "kept" again.
   */
  onRecorded(recording: VoiceRecording): Promise<unknown>;
  onError(text: string): void;

  /** Returns whether a recording was started. */
  start(): Promise<boolean>;
  lock(): void;
  /** Ends the recording and calls `onRecorded`. */
  finish(): Promise<void>;
  /** Ends the recording and discards it. */
  cancel(): Promise<void>;
  /** Ends the recording and keeps it, until it is finished or cancelled. */
  keep(): Promise<void>;
  /** Shows a recording that the device has kept, if there is one and nothing is being recorded. */
  recover(): void;
}

export type VoiceRecorder = StoreApi<VoiceRecorderState>;

/** For each running recorder, a function that ends its recording. */
const endings = new Set<() => unknown>();
whenInterrupted(() => {
  for (const end of endings) end();
});

export function createVoiceRecorder(conversationId: string): VoiceRecorder {
  let recording: SoundRecording | undefined;
  let measured: number[] = [];
  /** What to do once the recorder has started, if the button was released before. */
  let wish: 'lock' | 'discard' | undefined;
  let kept: VoiceRecording | undefined;
  /** Addresses of the recordings that are being sent. */
  const leaving = new Set<string>();

  const recorder = createStore<VoiceRecorderState>()((set, get) => {
    function measure(decibels: number) {
      const level = meteringToLevel(decibels);
      measured.push(level);
      const durationMs = recording?.durationMs ?? 0;
      set(({ levels }) => ({ durationMs, levels: [...levels.slice(1), level] }));
      if (durationMs >= MAX_DURATION_MS) get().finish();
    }

    /** Ends the recording. Returns undefined if it is not wanted, was too short or has failed. */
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
        const { size } = fileAt(sound.uri);
        const recorded = { id: randomUUID(), ...sound, durationMs, waveform, size };
        return keepRecording(conversationId, recorded).catch((error) => {
          console.warn('[voice] not kept:', error);
          return recorded;
        });
      }
      set(NOTHING);
      if (sound) await discard(sound);
      return undefined;
    }

    /** Returns the kept recording and removes it from here. */
    function release() {
      const released = kept;
      kept = undefined;
      return released;
    }

    return {
      ...NOTHING,
      dragX: 0,
      onRecorded: async () => {},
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
            // A person who has just allowed the microphone has released the button for that, and
            // has to press it again.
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
        leaving.add(finished.uri);
        set(NOTHING);
        await get().onRecorded(finished);
        leaving.delete(finished.uri);
        get().recover();
      },

      async cancel() {
        const cancelled = release();
        await (cancelled ? discard(cancelled) : stop(false));
        get().recover();
      },

      async keep() {
        kept ??= await stop(true);
        if (kept) set({ status: 'kept' });
      },

      recover() {
        const { status } = get();
        if (status !== 'idle' && status !== 'kept') return;
        kept = keptRecordings(conversationId).find(({ uri }) => !leaving.has(uri));
        if (!kept) return set(NOTHING);
        const levels = resampleForDisplay(kept.waveform, LIVE_BARS).map((bar) => bar / 100);
        set({ status: 'kept', durationMs: kept.durationMs, levels });
      },
    };
  });
  recorder.subscribe(({ status, keep }) =>
    status === 'idle' || status === 'kept' ? endings.delete(keep) : endings.add(keep),
  );
  return recorder;
}

const discard = ({ uri }: { uri: string }) =>
  fileAt(uri)
    .delete()
    .catch(() => {});
