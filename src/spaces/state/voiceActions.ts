/*
 * Joins and leaves voice channels and switches mute, deafen, video and screen sharing. `joinVoice`
 * asks the backend first, and `enter` then sets up an engine and applies the person's stored
 * choices. The toggles derive the new value from the current voice state, or from the preferences
 * outside a channel, and send it through `change`. Requests can outlast an account, an engine or a
 * free microphone, so these are checked again after waiting.
 */
import { tx } from '@/i18n/phrases';
import { callHolds, NOT_DURING_A_CALL } from '@/platform/media/callHold';
import { onPageEnd } from '@/platform/system/page';
import { failureText } from '../backend/refusals';
import type { SpacesBackend, VoiceJoinResult, VoicePatch } from '../backend/spacesBackend';
import { computeChannelPermissions } from '../model/permissionRules';
import { has, P } from '../model/permissions';
import { apply } from './apply';
import { dropEngine, setPushToTalk } from './engineLink';
import { playSfx } from './playSfx';
import { withSpeaking } from './reduce';
import { getPrefs } from './spacesPrefs';
import { findChannel, myVoiceState, type SpacesState } from './spacesState';
import type { Store, VoiceActions } from './storeShape';
import { LiveKitEngine } from './voice/liveKitEngine';
import { SimulatedEngine } from './voice/simulatedEngine';

export function voiceActions(store: Store): VoiceActions {
  const { getState: get, setState: set } = store;

  async function change(patch: VoicePatch) {
    // Outside a channel nothing is sent. Failures become toasts in `run`, so the toggles don't
    // reject.
    if (myVoiceState(get())) await get().run((backend) => backend.updateVoice(patch));
  }

  /** Stores the choice for the next voice channel, also when the person is in none now. */
  function keepChoice(isMuted: boolean, isDeaf: boolean) {
    getPrefs().set('idleMute', isMuted);
    getPrefs().set('idleDeaf', isDeaf);
  }

  function switches() {
    const { idleMute, idleDeaf } = getPrefs();
    // Deafened implies muted: a stored `idleDeaf` alone gives both switches on.
    return myVoiceState(get()) ?? { selfMute: idleMute || idleDeaf, selfDeaf: idleDeaf };
  }

  async function enter(backend: SpacesBackend, { state, livekit }: VoiceJoinResult) {
    const { setSpeaking } = get();
    const engine = livekit ? new LiveKitEngine() : new SimulatedEngine();
    dropEngine(store);
    // Must come before `connect`: `LiveKitEngine` reports its notice during that call, and setting
    // null afterwards would erase it.
    set({ voiceEngine: engine, voiceNotice: livekit ? null : noSoundNotice(backend) });
    await engine.connect(livekit, {
      onLocalSpeaking: (speaking) => setSpeaking(state.userId, speaking),
      onRemoteSpeaking: setSpeaking,
      onError: (voiceNotice) => set({ voiceNotice }),
    });
    // Another join or a leave replaced the engine while this one connected, so its state must not
    // be applied.
    if (get().voiceEngine !== engine) return;
    const { idleMute, idleDeaf: selfDeaf, joinMuted } = getPrefs();
    // Any one of the three mutes. With only `joinMuted` set, the person enters muted, but the
    // stored choice stays unmuted.
    const selfMute = idleMute || joinMuted || selfDeaf;
    // Apply the mute before the backend confirms it. Otherwise the microphone of a person who joins
    // muted would open for a moment.
    apply(store, { type: 'voice.upsert', state: selfMute ? { ...state, selfMute } : state });
    playSfx('join');
    // Tells the backend only if it doesn't know of the mute or deafening yet. This follows the
    // upsert because `change` needs a voice state.
    if ((selfMute && !state.selfMute) || (selfDeaf && !state.selfDeaf))
      await change({ selfMute, selfDeaf });
  }

  onPageEnd(() => {
    if (myVoiceState(get())) get().backend?.leaveVoiceWithPage();
  });

  return {
    async joinVoice(channelId) {
      const { backend } = get();
      // Choosing the current channel again does nothing. Another channel is joined directly, and
      // `enter` drops the old engine.
      if (!backend || myVoiceState(get())?.channelId === channelId) return;
      if (callHolds('microphone')) return get().toast(tx(NOT_DURING_A_CALL));
      try {
        const joined = await backend.joinVoice(channelId);
        if (get().backend !== backend) return;
        // A call can take the microphone during the request. The handler in `startSpaces.ts`
        // leaves only when an engine exists, so this case has to be caught here, after the backend
        // has already counted the person in.
        await (callHolds('microphone') ? get().leaveVoice() : enter(backend, joined));
      } catch (error) {
        if (get().backend === backend) get().toast(failureText(error, 'Could not join voice'));
      }
    },

    async leaveVoice() {
      if (myVoiceState(get())) playSfx('leave');
      // Dropped before the request, so that the engine is gone even if the backend can't be
      // reached.
      dropEngine(store);
      set({ voiceNotice: null });
      await get().run((backend) => backend.leaveVoice());
    },

    setPushToTalk: (pressed) => setPushToTalk(store, pressed),

    async toggleMute() {
      const was = switches();
      // For a person whom a moderator has muted, the button reads "Unmute". Send the request
      // anyway, because the backend's error explains why they can't unmute.
      const selfMute = !was.selfDeaf && !was.selfMute && !myVoiceState(get())?.serverMute;
      playSfx(selfMute ? 'mute' : 'unmute');
      keepChoice(selfMute, false);
      // Unmuting while deafened also ends the deafening: muted and deafened becomes neither.
      // Otherwise only the mute is sent.
      await change(was.selfDeaf ? { selfMute, selfDeaf: false } : { selfMute });
    },

    async toggleDeafen() {
      const selfDeaf = !switches().selfDeaf;
      playSfx(selfDeaf ? 'deafen' : 'undeafen');
      keepChoice(selfDeaf, selfDeaf);
      // Deafening also mutes. Undeafening also unmutes, but for a person who may not speak it
      // sends `selfDeaf` alone, because the unmute would make the backend refuse both.
      await change(selfDeaf || mayUnmute(get()) ? { selfDeaf, selfMute: selfDeaf } : { selfDeaf });
    },

    toggleVideo: () => change({ selfVideo: !myVoiceState(get())?.selfVideo }),

    async toggleScreen() {
      const mine = myVoiceState(get());
      // Returns before the sound, which would otherwise play without any stream starting.
      if (!mine) return;
      playSfx(mine.selfStream ? 'streamStop' : 'streamStart');
      await change({ selfStream: !mine.selfStream });
    },

    setSpeaking: (userId, speaking) => set((state) => withSpeaking(state, userId, speaking)),
  };
}

/** Without the right to speak, the backend refuses a change that unmutes, also its other parts. */
function mayUnmute(state: SpacesState): boolean {
  const { channelId, spaceId, userId, serverMute } = myVoiceState(state) ?? {};
  const space = state.spaces[spaceId ?? ''];
  const data = state.data[spaceId ?? ''];
  // Data that isn't loaded counts as no right, so the person is undeafened but stays muted.
  if (!channelId || !space || !data || serverMute) return false;
  const channel = findChannel(state, channelId);
  const member = data.members.find((one) => one.userId === userId);
  const permissions = computeChannelPermissions(member, channel, { space, ...data });
  // On a stage the answer is yes even without `P.SPEAK`.
  return channel?.type === 'stage' || has(permissions, P.SPEAK);
}

const noSoundNotice = ({ kind }: SpacesBackend) =>
  tx(
    kind === 'local'
      ? 'Demo mode: voice is simulated.'
      : 'Voice isn’t switched on for this server yet, so you can see who’s here but not hear them.',
  );
