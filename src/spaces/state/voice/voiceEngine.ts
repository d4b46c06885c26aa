export interface VoiceEngineEvents {
  onLocalSpeaking?(speaking: boolean): void;
  onRemoteSpeaking?(userId: string, speaking: boolean): void;
  onDisconnected?(): void;
  /** `notice` is a sentence to show to the person. */
  onError?(notice: string): void;
}

/** The media side of one stay in a voice channel. None of its operations fails. */
export interface VoiceEngine {
  readonly name: string;
  connect(info: object | null, events: VoiceEngineEvents): Promise<void>;
  setMicEnabled(on: boolean): Promise<void>;
  setDeafened(on: boolean): Promise<void>;
  setCameraEnabled(on: boolean): Promise<void>;
  setScreenShareEnabled(on: boolean): Promise<void>;
  setUserVolume(userId: string, volume: number): void;
  disconnect(): Promise<void>;
}

/** Base class of our engines, which transmit neither sound nor video. */
export abstract class SilentEngine implements VoiceEngine {
  abstract readonly name: string;
  abstract connect(info: object | null, events: VoiceEngineEvents): Promise<void>;
  async setMicEnabled(_on: boolean) {}
  async setDeafened() {}
  async setCameraEnabled() {}
  async setScreenShareEnabled() {}
  setUserVolume() {}
  async disconnect() {}
}
