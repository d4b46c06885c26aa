import type * as phone from './soundRecorder';
import { withTrackLengths } from './trackLengths';

const LEVEL_EVERY_MS = 80;

/**
 * In order of preference. Phones play the first type best. Only Firefox records the second type. It
 * comes before the third, because Chromium can't seek in Firefox's recordings of the third type.
 */
const TYPES = ['audio/mp4;codecs=mp4a.40.2', 'audio/ogg', 'audio/mp4', 'audio/webm'];

/** Some browsers never report that they remember the permission. */
let wasAllowed = false;

export const askForMicrophone: typeof phone.askForMicrophone = async () => {
  if (wasAllowed) return 'allowed';
  const name = 'microphone' as PermissionName;
  const known = await navigator.permissions.query({ name }).catch(() => null);
  if (known?.state === 'granted') return 'allowed';
  try {
    stopAll(await navigator.mediaDevices.getUserMedia({ audio: true }));
  } catch (error) {
    if ((error as Error).name === 'NotAllowedError') return 'refused';
    throw error;
  }
  wasAllowed = true;
  return 'justAllowed';
};

export const recordSound: typeof phone.recordSound = async (onLevel) => {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const recorder = new MediaRecorder(stream, {
    mimeType: TYPES.find((type) => MediaRecorder.isTypeSupported(type)),
    audioBitsPerSecond: 64_000,
  });
  const pieces: Blob[] = [];
  recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
  // Also resolves when the microphone is unplugged.
  const ended = new Promise((resolve) => recorder.addEventListener('stop', resolve));
  const meter = new AudioContext();
  const levelOf = levelMeter(meter, stream);
  recorder.start();
  const startedAt = performance.now();
  const timer = setInterval(() => onLevel(levelOf()), LEVEL_EVERY_MS);
  return {
    get durationMs() {
      return performance.now() - startedAt;
    },
    async stop() {
      clearInterval(timer);
      if (recorder.state !== 'inactive') recorder.stop();
      await ended;
      stopAll(stream);
      await meter.close();
      const mimeType = recorder.mimeType.replace(/;.*/, '');
      const recording = await withTrackLengths(new Blob(pieces, { type: mimeType }));
      return { uri: URL.createObjectURL(recording), mimeType };
    },
  };
};

function levelMeter(context: AudioContext, stream: MediaStream) {
  const analyser = context.createAnalyser();
  // About as many samples as arrive between two reports.
  analyser.fftSize = 4096;
  context.createMediaStreamSource(stream).connect(analyser);
  const samples = new Float32Array(analyser.fftSize);
  return () => {
    analyser.getFloatTimeDomainData(samples);
    const peak = samples.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0);
    return 20 * Math.log10(peak);
  };
}

function stopAll(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop();
}
