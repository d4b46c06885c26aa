/*
 * Opens microphones, cameras and screens with the browser's own functions, and returns the
 * browser's streams and tracks. Cameras are opened by direction or by device id through one
 * helper, which takes the video track out of the new stream. Switching opens a second track and
 * leaves the old one running, so the caller has to swap them.
 */
import type * as phone from './mediaAdapter';

export const mediaAdapter: phone.MediaAdapter = {
  // On pages without HTTPS, browsers have no `navigator.mediaDevices`.
  isAvailable: () => 'RTCPeerConnection' in window && navigator.mediaDevices !== undefined,
  canShareScreen: () => navigator.mediaDevices?.getDisplayMedia !== undefined,

  async getUserMedia(withCamera) {
    const microphone = () => navigator.mediaDevices.getUserMedia({ audio: true });
    if (!withCamera) return microphone();
    const both = { audio: true, video: { facingMode: 'user' } };
    // If opening both fails for whatever reason, such as a missing camera, the microphone is tried
    // alone. The caller sees an error only if that fails too.
    return navigator.mediaDevices.getUserMedia(both).catch(microphone);
  },

  getCamera: (facingMode) => openCamera({ facingMode }),

  async getScreen() {
    try {
      const stream = await navigator.mediaDevices.getDisplayMedia({ video: true });
      return stream.getVideoTracks()[0] ?? null;
    } catch (error) {
      if ((error as Error).name === 'NotAllowedError') return null;
      throw error;
    }
  },

  // A computer's cameras have no front and back, so this switches to the next camera in the list.
  async switchCamera(camera, facing) {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const ids = devices.filter(({ kind }) => kind === 'videoinput').map(({ deviceId }) => deviceId);
    if (ids.length < 2) return { facing };
    // After the last camera comes the first: with three cameras, index 2 gives (2 + 1) % 3 = 0. A
    // camera that isn't in the list has index -1, which also leads to the first.
    const exact = ids[(ids.indexOf(camera.getSettings().deviceId ?? '') + 1) % ids.length];
    const replacement = await openCamera({ deviceId: { exact } });
    // A camera that reports no direction counts as a front camera.
    const isBack = replacement.getSettings().facingMode === 'environment';
    return { facing: isBack ? 'environment' : 'user', replacement };
  },

  stopTrack: (track) => track.stop(),
  releaseStream() {},
  createPeer: (config) => new RTCPeerConnection(config),
};

async function openCamera(video: MediaTrackConstraints): Promise<MediaStreamTrack> {
  const [track] = (await navigator.mediaDevices.getUserMedia({ video })).getVideoTracks();
  if (!track) throw new Error('The camera has no video track');
  return track;
}
