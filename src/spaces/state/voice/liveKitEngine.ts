import { tx } from '@/i18n/phrases';
import { SilentEngine, type VoiceEngineEvents } from './voiceEngine';

/** For backends with a media service. Halu can't connect to one, so this only shows a notice. */
export class LiveKitEngine extends SilentEngine {
  readonly name = 'livekit-native-unavailable';

  async connect(_info: object | null, events: VoiceEngineEvents) {
    events.onError?.(
      tx(
        'Voice channels carry no sound. Others see that you’re here, but you can’t hear each other.',
      ),
    );
  }
}
