/*
 * Keeps the voice engine in step with the person's own voice state and the push-to-talk key. Both
 * go through syncEngine, which sends only the switches that changed.
 */
import type { VoiceState } from '../model/voice';
import { getPrefs } from './spacesPrefs';
import { myVoiceState } from './spacesState';
import type { Store } from './storeShape';
import type { VoiceEngine } from './voice/voiceEngine';

interface Switches {
  mic: boolean;
  deaf: boolean;
  camera: boolean;
  screen: boolean;
}

/** The switches that each engine received last. */
const lastSynced = new WeakMap<VoiceEngine, Switches>();
/**
 * This is remembered even outside a voice channel, so the next sync uses it.
 */
let pttPressed = false;

/** Sends the engine the changes in the person's own voice state. */
export function syncEngine(store: Store, state: VoiceState): void {
  const { voiceEngine: engine } = store.getState();
  if (!engine) return;
  // Being deafened by oneself also turns the microphone off. In push-to-talk mode, it is on only
  // while the key is pressed and nothing silences the person.
  const isSilenced = state.selfMute || state.serverMute || state.suppress || state.selfDeaf;
  const now: Switches = {
    mic: !isSilenced && (getPrefs().inputMode !== 'ptt' || pttPressed),
    deaf: state.selfDeaf || state.serverDeaf,
    camera: state.selfVideo,
    screen: state.selfStream,
  };
  // A new engine has no entry, so it receives all four switches, even those that are off.
  const last = lastSynced.get(engine);
  lastSynced.set(engine, now);
  if (now.mic !== last?.mic) void engine.setMicEnabled(now.mic);
  if (now.deaf !== last?.deaf) void engine.setDeafened(now.deaf);
  if (now.camera !== last?.camera) void engine.setCameraEnabled(now.camera);
  if (now.screen !== last?.screen) void engine.setScreenShareEnabled(now.screen);
}

export function setPushToTalk(store: Store, pressed: boolean): void {
  pttPressed = pressed;
  const mine = myVoiceState(store.getState());
  if (mine) syncEngine(store, mine);
}

export function dropEngine(store: Store): void {
  void store.getState().voiceEngine?.disconnect();
  // Without an engine in the store, later syncs do nothing.
  store.setState({ voiceEngine: null });
}
