import { watchMicrophoneLevel } from '@/platform/media/microphoneLevel';
import { SilentEngine, type VoiceEngineEvents } from './voiceEngine';

/** Microphone levels up to this one count as silence. The highest level is 255. */
const QUIET_UP_TO = 18;
/** After this many quiet frames the person counts as silent. Pauses between words are shorter. */
const HOLD_FRAMES = 12;

/** Transmits no sound. Only detects from the microphone's level whether the person is speaking. */
export class SimulatedEngine extends SilentEngine {
  readonly name = 'simulated';
  #events: VoiceEngineEvents = {};
  #stopMeter?: () => void;
  #isMicOn = false;
  #isSpeaking = false;
  #quietFrames = 0;

  async connect(_info: object | null, events: VoiceEngineEvents) {
    this.#events = events;
  }

  override async setMicEnabled(on: boolean) {
    this.#isMicOn = on;
    if (on) this.#stopMeter ??= watchMicrophoneLevel((level) => this.#hear(level));
    else this.#report(false);
  }

  override async disconnect() {
    this.#stopMeter?.();
    this.#stopMeter = undefined;
    await this.setMicEnabled(false);
  }

  #hear(level: number) {
    const isLoud = this.#isMicOn && level > QUIET_UP_TO;
    this.#quietFrames = isLoud ? 0 : this.#quietFrames + 1;
    this.#report(isLoud || (this.#isSpeaking && this.#quietFrames < HOLD_FRAMES));
  }

  #report(isSpeaking: boolean) {
    if (isSpeaking === this.#isSpeaking) return;
    this.#isSpeaking = isSpeaking;
    this.#events.onLocalSpeaking?.(isSpeaking);
  }
}
