// biome-ignore lint/correctness/useReactNativePlatformComponents: Browsers get the file beside it.
import { PermissionsAndroid, Platform } from 'react-native';
import * as native from 'react-native-webrtc';

export type Facing = 'user' | 'environment';

/** Capture and connections. Both sides speak in the browser's types, which the phone's package follows. */
export interface MediaAdapter {
  isAvailable(): boolean;
  canShareScreen(): boolean;
  /**
   * The microphone, and the front camera if it is wanted and can be had. A refusal is an error with
   * the name "NotAllowedError".
   */
  getUserMedia(withCamera: boolean): Promise<MediaStream>;
  getCamera(facing: Facing): Promise<MediaStreamTrack>;
  /** Null when the person has thought better of it. */
  getScreen(): Promise<MediaStreamTrack | null>;
  /** Without a replacement, the same track shows the other camera. */
  switchCamera(
    camera: MediaStreamTrack,
    facing: Facing,
  ): Promise<{ facing: Facing; replacement?: MediaStreamTrack }>;
  stopTrack(track: MediaStreamTrack): void;
  /** Not its tracks. */
  releaseStream(stream: MediaStream): void;
  createPeer(config: RTCConfiguration): RTCPeerConnection;
}

/** Each device encodes its picture once for every other one. */
const PICTURE = { width: 960, height: 540, frameRate: 24 };

export const mediaAdapter: MediaAdapter = {
  isAvailable: () => true,
  canShareScreen: () => true,

  async getUserMedia(withCamera) {
    // Given the camera alone, the package would go on without a microphone.
    if (!(await native.permissions.request({ name: 'microphone' })))
      throw Object.assign(new Error('The microphone was refused'), { name: 'NotAllowedError' });
    // From Android 12 on, a headset is found only with this. Without it the call goes on.
    if (Number(Platform.Version) >= 31)
      await PermissionsAndroid.request('android.permission.BLUETOOTH_CONNECT');
    const video = withCamera && { ...PICTURE, facingMode: 'user' };
    return standard(await native.mediaDevices.getUserMedia({ audio: true, video }));
  },

  getCamera: async (facingMode) =>
    pictureOf(await native.mediaDevices.getUserMedia({ video: { ...PICTURE, facingMode } })),

  async getScreen() {
    try {
      return pictureOf(await native.mediaDevices.getDisplayMedia({}));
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
    // Stopping only pauses it: the camera would stay taken, and the screen be shown as shared.
    (track as unknown as native.MediaStreamTrack).release();
  },

  releaseStream: (stream) => (stream as unknown as native.MediaStream).release(false),

  createPeer: (config) => standard(new native.RTCPeerConnection(config as object)),
};

function pictureOf(stream: native.MediaStream): MediaStreamTrack {
  const [track] = stream.getVideoTracks();
  stream.release(false);
  if (!track) throw new Error('There is no picture');
  return standard(track);
}

const standard = <Standard>(ofPackage: object) => ofPackage as Standard;
