/*
 * Averages the microphone's frequency bins on each animation frame. `stop` serves both as the
 * returned cleanup and as the failure handler, so it copes with a setup that is only partly done.
 */
import type * as phone from './microphoneLevel';

export const watchMicrophoneLevel: typeof phone.watchMicrophoneLevel = (onLevel) => {
  let isOver = false;
  let microphone: MediaStream | undefined;
  let context: AudioContext | undefined;
  let frame: number | undefined;

  async function start() {
    microphone = await navigator.mediaDevices.getUserMedia({
      audio: { echoCancellation: true, noiseSuppression: true },
    });
    // The person may have left before allowing the microphone.
    if (isOver) return stop();
    context = new AudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 512 });
    context.createMediaStreamSource(microphone).connect(analyser);
    // An `fftSize` of 512 gives 256 bins of one byte, so their mean stays within 0 to 255.
    const bins = new Uint8Array(analyser.frequencyBinCount);
    const measure = () => {
      // Scheduled before `onLevel` runs, so that calling `stop` from there still cancels the next
      // frame.
      frame = requestAnimationFrame(measure);
      analyser.getByteFrequencyData(bins);
      onLevel(bins.reduce((sum, bin) => sum + bin, 0) / bins.length);
    };
    measure();
  }

  function stop() {
    isOver = true;
    if (frame) cancelAnimationFrame(frame);
    for (const track of microphone?.getTracks() ?? []) track.stop();
    // Fails if the context is already closed.
    context?.close().catch(() => {});
  }

  start().catch(stop);
  return stop;
};
