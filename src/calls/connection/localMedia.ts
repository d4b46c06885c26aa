import { tx } from '@/i18n/phrases';
import { t } from '@/i18n/translate';
import { type Facing, mediaAdapter } from '@/platform/calls/mediaAdapter';

export interface LocalMediaState {
  micMuted: boolean;
  cameraOn: boolean;
  screenSharing: boolean;
  facing: Facing;
}

interface Listeners {
  /** Makes every connection send this microphone. */
  onMicrophone(track: MediaStreamTrack): unknown;
  /** Makes every connection send this video track. Null stops the video. */
  onSendTrack(track: MediaStreamTrack | null): unknown;
  onChange(): void;
}

/** Microphone, camera and screen of this device, for one call. */
export class LocalMedia {
  /** The tracks that are sent: the microphone, and the shared screen or otherwise the camera. */
  readonly stream: MediaStream;
  listeners: Listeners | null = null;
  #camera: MediaStreamTrack | null;
  #screen: MediaStreamTrack | null = null;
  #facing: Facing = 'user';
  #isMuted = false;
  #isBusy = false;
  #isStopped = false;

  /** Throws errors whose messages can be shown to the person. */
  static async start(withCamera: boolean): Promise<LocalMedia> {
    if (!mediaAdapter.isAvailable()) throw new Error(t('call.noMedia'));
    try {
      return new LocalMedia(await mediaAdapter.getUserMedia(withCamera));
    } catch (cause) {
      const isRefused = (cause as Error).name === 'NotAllowedError';
      const advice = tx('Allow microphone access in Settings to make calls.');
      throw new Error(isRefused ? advice : t('call.mediaError'), { cause });
    }
  }

  private constructor(stream: MediaStream) {
    this.stream = stream;
    this.#camera = stream.getVideoTracks()[0] ?? null;
    this.#watchCamera();
    this.#watchMicrophone();
  }

  get state(): LocalMediaState {
    return {
      micMuted: this.#isMuted,
      cameraOn: this.#camera !== null,
      screenSharing: this.#screen !== null,
      facing: this.#facing,
    };
  }

  setMicMuted(isMuted: boolean): void {
    this.#isMuted = isMuted;
    for (const track of this.stream.getAudioTracks()) {
      track.enabled = !isMuted;
      if (!isMuted && track.readyState === 'ended') void this.#replaceMicrophone(track);
    }
    this.listeners?.onChange();
  }

  setCameraOn(isOn: boolean): Promise<void> {
    return this.#alone(async () => {
      if (isOn === this.state.cameraOn) return;
      await this.#takeCamera(isOn ? await mediaAdapter.getCamera(this.#facing) : null);
    });
  }

  flipCamera(): Promise<void> {
    return this.#alone(async () => {
      if (!this.#camera) return;
      const { facing, replacement } = await mediaAdapter.switchCamera(this.#camera, this.#facing);
      this.#facing = facing;
      if (replacement) await this.#takeCamera(replacement);
      else this.listeners?.onChange();
    });
  }

  startScreenShare(): Promise<void> {
    return this.#alone(async () => {
      const screen = this.#screen ? null : await mediaAdapter.getScreen();
      if (!screen) return;
      if (this.#isStopped) return mediaAdapter.stopTrack(screen);
      // The system has its own button to stop sharing.
      screen.onended = () => void this.stopScreenShare();
      this.#screen = screen;
      await this.#sendPicture(null);
    });
  }

  async stopScreenShare(): Promise<void> {
    const screen = this.#screen;
    this.#screen = null;
    if (screen) await this.#sendPicture(screen);
  }

  stop(): void {
    this.#isStopped = true;
    this.listeners = null;
    const tracks = new Set([...this.stream.getTracks(), this.#camera, this.#screen]);
    this.#camera = this.#screen = null;
    mediaAdapter.releaseStream(this.stream);
    for (const track of tracks) if (track) mediaAdapter.stopTrack(track);
  }

  /** Turns the camera off when it is gone. Otherwise the others would keep its last frame. */
  #watchCamera(): void {
    const camera = this.#camera;
    if (camera) camera.onended = () => void (camera === this.#camera && this.#takeCamera(null));
  }

  #watchMicrophone(): void {
    for (const microphone of this.stream.getAudioTracks())
      microphone.onended = () => void this.#replaceMicrophone(microphone);
  }

  /**
   * Opens another microphone when the current one is gone. Browsers end its track when a headset is
   * unplugged, for example.
   */
  async #replaceMicrophone(lost: MediaStreamTrack): Promise<void> {
    const opened = await mediaAdapter.getUserMedia(false).catch(() => null);
    const [microphone] = opened?.getAudioTracks() ?? [];
    // Without another microphone, show that the person is muted. Unmuting retries.
    if (!microphone) return this.#isStopped ? undefined : this.setMicMuted(true);
    if (this.#isStopped || !this.stream.getAudioTracks().includes(lost))
      return mediaAdapter.stopTrack(microphone);
    microphone.enabled = !this.#isMuted;
    this.stream.removeTrack(lost);
    this.stream.addTrack(microphone);
    this.#watchMicrophone();
    await this.listeners?.onMicrophone(microphone);
  }

  /**
   * Ignores new requests while one is running, so that two quick taps turn the camera on only once.
   */
  async #alone(work: () => Promise<void>): Promise<void> {
    if (this.#isBusy || this.#isStopped) return;
    this.#isBusy = true;
    try {
      await work();
    } finally {
      this.#isBusy = false;
    }
  }

  async #takeCamera(camera: MediaStreamTrack | null): Promise<void> {
    if (this.#isStopped) return void (camera && mediaAdapter.stopTrack(camera));
    const replaced = this.#camera;
    this.#camera = camera;
    this.#watchCamera();
    await this.#sendPicture(replaced);
  }

  async #sendPicture(replaced: MediaStreamTrack | null): Promise<void> {
    const [sent = null] = this.stream.getVideoTracks();
    const picture = this.#screen ?? this.#camera;
    if (picture !== sent) {
      if (sent) this.stream.removeTrack(sent);
      if (picture) this.stream.addTrack(picture);
      await this.listeners?.onSendTrack(picture);
    }
    if (replaced) mediaAdapter.stopTrack(replaced);
    this.listeners?.onChange();
  }
}
