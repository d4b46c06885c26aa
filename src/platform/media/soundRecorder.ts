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
  /** The file is the caller's to delete. */
  stop(): Promise<RecordedSound>;
}

/** "justAllowed" when the person was asked and agreed. */
export type MicrophoneAccess = 'allowed' | 'justAllowed' | 'refused';

const LEVEL_EVERY_MS = 80;

/** Made for voices: one channel, about half a megabyte a minute. */
export const VOICE_RECORDING_OPTIONS = {
  isMeteringEnabled: true,
  extension: '.m4a',
  sampleRate: 44_100,
  numberOfChannels: 1,
  bitRate: 64_000,
  outputFormat: 'mpeg4',
  audioEncoder: 'aac',
};

/** Asks the person if need be. */
export async function askForMicrophone(): Promise<MicrophoneAccess> {
  if ((await getRecordingPermissionsAsync()).granted) return 'allowed';
  return (await requestRecordingPermissionsAsync()).granted ? 'justAllowed' : 'refused';
}

/** Tells how loud it was since the last time, in decibels below the loudest that can be recorded. */
export async function recordSound(onLevel: (decibels: number) => void): Promise<SoundRecording> {
  await setAudioModeAsync({ allowsRecording: true, playsInSilentMode: true });
  const recorder = new AudioModule.AudioRecorder(VOICE_RECORDING_OPTIONS);
  await recorder.prepareToRecordAsync();
  recorder.record();
  const timer = setInterval(() => {
    const { isRecording, metering } = recorder.getStatus();
    // Not while the system has paused it, as in the background.
    if (isRecording) onLevel(metering ?? Number.NEGATIVE_INFINITY);
  }, LEVEL_EVERY_MS);
  return {
    get durationMs() {
      return recorder.getStatus().durationMillis;
    },
    async stop() {
      clearInterval(timer);
      // Its types keep quiet about the answer, which has an address only if all went well.
      const result: unknown = await recorder.stop();
      const { url } = Object(result);
      recorder.release();
      if (!url) throw new Error('The recorder has written no file');
      return { uri: url, mimeType: 'audio/mp4' };
    },
  };
}
