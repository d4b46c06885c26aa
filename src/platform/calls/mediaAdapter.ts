// biome-ignore lint/correctness/useReactNativePlatformComponents: Browsers get the file beside it.
import { PermissionsAndroid, Platform } from 'react-native';
import * as native from 'react-native-webrtc';

export type Facing = 'user' | 'environment';

/**
 * Capture and connections. All platforms use the browser's types, which the phone's package
 * follows.
 */
export interface MediaAdapter {
  isAvailable(): boolean;
  canShareScreen(): boolean;
  /**
   * Opens the microphone, and the front camera if it is wanted and available. If the person
   * refuses, fails with an error named "NotAllowedError".
   */
  getUserMedia(withCamera: boolean): Promise<MediaStream>;
  getCamera(facing: Facing): Promise<MediaStreamTrack>;
  /** Returns null if the person cancels. */
  getScreen(): Promise<MediaStreamTrack | null>;
  /** Without a `replacement`, the same track now shows the other camera. */
  switchCamera(
    camera: MediaStreamTrack,
    facing: Facing,
  ): Promise<{ facing: Facing; replacement?: MediaStreamTrack }>;
  stopTrack(track: MediaStreamTrack): void;
  /** Releases the stream, but not its tracks. */
  releaseStream(stream: MediaStream): void;
  createPeer(config: RTCConfiguration): RTCPeerConnection;
}

/** Kept small, because each device encodes its video separately for every other device. */
const PICTURE = { width: 960, height: 540, frameRate: 24 };

export const mediaAdapter: MediaAdapter = {
  isAvailable: () => true,
  canShareScreen: () => true,

  async getUserMedia(withCamera) {
    // Asked first, because with access to the camera alone the package would continue without a
    // microphone.
    if (!(await native.permissions.request({ name: 'microphone' })))
      throw Object.assign(new Error('The microphone was refused'), { name: 'NotAllowedError' });
    // From Android 12 on, Bluetooth headsets are found only with this permission. The call
    // continues without it.
    if (Number(Platform.Version) >= 31)
      await PermissionsAndroid.request('android.permission.BLUETOOTH_CONNECT');
    const video = withCamera && { ...PICTURE, facingMode: 'user' };
    return standard(await native.mediaDevices.getUserMedia({ audio: true, video }));
  },

  getCamera: async (facingMode) =>
    videoTrackOf(await native.mediaDevices.getUserMedia({ video: { ...PICTURE, facingMode } })),

  async getScreen() {
    try {
      return videoTrackOf(await native.mediaDevices.getDisplayMedia({}));
    } catch (error) {
      if ((error as Error).message === 'NotAllowedError') return null;
      throw error;
    }
  },

  async switchCamera(camera, facing) {
    const facingMode = facing === 'user' ? 'environment' : 'user';
    await camera.applyConstraints({ ...PICTURE, facingMode });
    return { facing: facingMode };
  },

  stopTrack(track) {
    track.stop();
    // `stop` only pauses the track. The camera would stay in use, and the screen would still count
    // as shared.
    (track as unknown as native.MediaStreamTrack).release();
  },

  releaseStream: (stream) => (stream as unknown as native.MediaStream).release(false),

  createPeer: (config) => standard(new native.RTCPeerConnection(config as object)),
};

function videoTrackOf(stream: native.MediaStream): MediaStreamTrack {
  const [track] = stream.getVideoTracks();
  stream.release(false);
  if (!track) throw new Error('The stream has no video track');
  return standard(track);
}

const standard = <Standard>(ofPackage: object) => ofPackage as Standard;
