import {
  AudioModule,
  getRecordingPermissionsAsync,
  requestRecordingPermissionsAsync,
  setAudioModeAsync,
} from 'expo-audio';

export interface RecordedSound {
  uri: string;
  mimeType: string;
}

export interface SoundRecording {
  readonly durationMs: number;
  /** Returns a file that the caller has to delete. */
  stop(): Promise<RecordedSound>;
}

/** "justAllowed" means that the person was asked and agreed. */
export type MicrophoneAccess = 'allowed' | 'justAllowed' | 'refused';

const LEVEL_EVERY_MS = 80;

/** Settings for voices: mono, about half a megabyte per minute. */
export const VOICE_RECORDING_OPTIONS = {
  isMeteringEnabled: true,
  extension: '.m4a',
  sampleRate: 44_100,
  numberOfChannels: 1,
  bitRate: 64_000,
  outputFormat: 'mpeg4',
  audioEncoder: 'aac',
};

/** Asks for the permission if necessary. */
export async function askForMicrophone(): Promise<MicrophoneAccess> {
  if ((await getRecordingPermissionsAsync()).granted) return 'allowed';
  return (await requestRecordingPermissionsAsync()).granted ? 'justAllowed' : 'refused';
}

/**
 * Starts recording, and regularly reports the loudest level since the last report. It is in
 * decibels, where 0 is the loudest possible.
 */
export async function recordSound(onLevel: (decibels: number) => void): Promise<SoundRecording> {
  await setAudioModeAsync({ allowsRecording: true, playsInSilentMode: true });
  const recorder = new AudioModule.AudioRecorder(VOICE_RECORDING_OPTIONS);
  await recorder.prepareToRecordAsync();
  recorder.record();
  const timer = setInterval(() => {
    const { isRecording, metering } = recorder.getStatus();
    // Report nothing while the system has paused the recording, for example in the background.
    if (isRecording) onLevel(metering ?? Number.NEGATIVE_INFINITY);
  }, LEVEL_EVERY_MS);
  return {
    get durationMs() {
      return recorder.getStatus().durationMillis;
    },
    async stop() {
      clearInterval(timer);
      // The package's types lack this result. It has a URL only if the recording succeeded.
      const result: unknown = await recorder.stop();
      const { url } = Object(result);
      recorder.release();
      if (!url) throw new Error('The recorder has written no file');
      return { uri: url, mimeType: 'audio/mp4' };
    },
  };
}
